import type { List, ListElement } from '../../src/shared/records';
import type { Permission } from '../../src/shared/roles';
import { type Grant, grantOf } from '../access/rights';
import { lists, workspaces } from '../db/tables';
import { caller } from '../http/caller';
import { describedFailure, type Refusal } from '../http/errors';
import { elementsOf, isVisible } from '../lists/elements';

/** Ends a run. The text is shown to the organization's administrators, so it must not quote any content of an entry. */
export const stepFailure = (descriptionId: Refusal, values?: Record<string, number>) =>
  describedFailure('NOT_ELIGIBLE', descriptionId, values);

export const organizationIdOfList = (listId: number) => workspaces.get(lists.get(listId)?.workspaceId)?.organizationId;

export interface OpenList {
  list: List;
  grant: Grant;
  /** The fields that the automation's owner may see. */
  elements: ListElement[];
}

/** Opens a list, if the running automation has the right. */
export function openList(listId: number | null, permission: Permission): OpenList {
  const { holder, automation } = caller();
  const list = lists.get(listId);
  if (!list || list.deprecated_at) throw stepFailure('ERRORS.AUTOMATION_LIST_GONE');
  if (organizationIdOfList(list.id) !== automation?.organizationId) throw stepFailure('ERRORS.AUTOMATION_OTHER_ORGANIZATION');
  const grant = grantOf(holder, 'list', list.id);
  if (!grant?.permissions.includes(permission)) throw stepFailure('ERRORS.AUTOMATION_RIGHTS_MISSING');
  return { list, grant, elements: elementsOf(list.id).filter((element) => isVisible(element, grant)) };
}
