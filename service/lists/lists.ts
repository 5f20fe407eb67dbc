import { CODES, type List, type ListSettings, type ViewType, type Workspace } from '../../src/shared/records';
import { moveObjectInArrayInFrontOfAnchor } from '../../src/shared/utils/arrays';
import { userIdsOf } from '../access/accesses';
import { grantOf, type Holder, isOpened } from '../access/rights';
import { addAccess } from '../access/store';
import { recordActivity, recordRenaming } from '../activity/activities';
import { stopAutomationsOfMoved } from '../automations/movedLists';
import { now, removeWith } from '../db/database';
import { bySortOrder } from '../db/sortOrder';
import { lists, workspaces } from '../db/tables';
import { clearValues, refreshFormulasOver } from '../entries/fields';
import { redirectMovedTo } from '../entries/store';
import { deleteFilesAt } from '../files/unusedFiles';
import { caller, unwatched } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { boolean, type Check, fields, listOf, nullable, oneOf, optional, orNull, recordWith, text, uuid } from '../http/parameters';
import { pushList, syncAccesses, syncElements } from '../http/pushes';
import { appearance, plainAppearance } from './appearance';
import { deleteElement, makeFirstElements, type NewElement } from './elementChanges';
import { allElementsOf } from './elements';
import { endFormMails } from './formRecipients';
import { withLinkHolders } from './linkSecrets';
import { elementsReferringTo } from './references';
import { firstTags, givenTag } from './resourceTags';
import { addTaskFields } from './taskFields';
import { makeView } from './views';

const viewType = oneOf(...Object.values(CODES.viewTypes));
export const visibility = oneOf(...Object.values(CODES.listVisibilityTypes));

const link = nullable(recordWith({ hash: nullable(text) }));
const settings = recordWith({ iCalLink: link, emails: link }) as Check<ListSettings>;

/** The properties of a list that users may change. */
export const listValues = {
  name: optional(text),
  itemName: optional(orNull(text)),
  itemNamePlural: optional(orNull(text)),
  ...appearance,
  defaultViewModus: optional(viewType),
  settings: optional(settings),
};
export const newList = fields({
  ...listValues,
  name: text,
  uuid: optional(uuid),
  visibility: optional(visibility),
  isBuilding: optional(boolean),
  resourceTags: optional(orNull(listOf(givenTag))),
});
type NewList = ReturnType<typeof newList>;

/** Creates a list at the end of a workspace, with everything that a new list needs. */
export function makeList(workspace: Omit<Workspace, 'lists'>, values: NewList, givenElements?: readonly NewElement[]): List {
  const { user } = caller();
  if (!user) throw failure('UNAUTHENTICATED');
  if (workspace.deprecated_at) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.WORKSPACE_ARCHIVED');
  const last = Math.max(0, ...lists.where({ workspaceId: workspace.id }).map(({ sortOrder }) => sortOrder));
  const list = lists.insert({
    ...plainAppearance,
    itemName: null,
    itemNamePlural: null,
    defaultViewModus: CODES.viewTypes.LIST,
    visibility: CODES.listVisibilityTypes.LIST_AND_WORKSPACE_MEMBERS,
    isBuilding: false,
    ...values,
    settings: withLinkHolders(null, values.settings ?? {}),
    workspaceId: workspace.id,
    isPublic: false,
    publicAccess: null,
    sortOrder: Math.floor(last) + 1,
    backgroundId: null,
    resourceTags: firstTags('list', values.resourceTags),
    created_by: user.id,
  });
  addAccess({ userId: user.id, listId: list.id, roleId: 'listOwner' });
  makeFirstElements(list, givenElements);
  addTaskFields(list);
  makeView({ listId: list.id }, { type: list.defaultViewModus as ViewType });
  pushList('create', list);
  syncAccesses(...userIdsOf({ listId: list.id }));
  recordActivity({ type: CODES.activityTypes.CREATED_AT, list });
  return list;
}

/** Changes the given values of a list. Of the settings, only the given keys are changed. */
export function changeList(list: List, { settings, ...values }: Partial<List>): List {
  const changed = lists.update(list.id, {
    ...values,
    ...(settings ? { settings: { ...list.settings, ...withLinkHolders(list, settings) } } : {}),
  });
  pushList('update', changed);
  recordRenaming({ list: changed }, list, changed);
  return changed;
}

export function removeList(list: List): List {
  if (list.deprecated_at) return list;
  const removed = lists.update(list.id, { deprecated_at: now() });
  pushList('update', removed);
  recordActivity({ type: CODES.activityTypes.DEPRECATED_AT, list: removed });
  return removed;
}

export function restoreList(list: List): List {
  if (workspaces.get(list.workspaceId)?.deprecated_at) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.WORKSPACE_ARCHIVED');
  const restored = lists.update(list.id, { deprecated_at: null });
  pushList('create', restored);
  syncAccesses(...userIdsOf({ listId: list.id }));
  recordActivity({ type: CODES.activityTypes.RESTORED_AT, list: restored });
  return restored;
}

/** Clears what other lists have stored about entries of a permanently deleted one. */
function forgetEntriesOf(listId: number): void {
  for (const link of elementsReferringTo(listId)) {
    unwatched(() => {
      clearValues(link);
      refreshFormulasOver(link);
    });
    syncElements(link.listId);
  }
}

/** Permanently deletes lists, with everything that belongs to them. */
export function deleteLists(all: readonly List[]): void {
  all.forEach(remove);
  // later, because many of the lists that refer to one of them are deleted too
  for (const { id } of all) forgetEntriesOf(id);
}

function remove(list: List): void {
  const users = userIdsOf({ listId: list.id });
  redirectMovedTo(list.id);
  for (const element of allElementsOf(list.id)) deleteElement(element);
  deleteFilesAt({ listId: list.id });
  removeWith('listId', list.id);
  lists.remove(list.id);
  pushList('update', { ...list, deprecated_at: list.deprecated_at ?? now() }, { to: { users } });
  syncAccesses(...users);
}

/**
 * Returns all lists of a workspace that the holder can see, in their order, removed ones included. Published lists to which others refer open
 * without their link, but nobody has shared them with the holder.
 */
export const allVisibleLists = (holder: Holder, workspaceId: number, condition: { deprecated_at?: null } = {}) =>
  lists
    .where({ workspaceId, ...condition })
    .filter((list) => {
      const grant = grantOf(holder, 'list', list.id);
      return grant && (!grant.isPublic || isOpened(holder, list));
    })
    .sort(bySortOrder);

/** Moves a list after another one of its workspace (-1: to the start), and renumbers all of them. */
export function sortList(workspaceId: number, listId: number, anchorId: number): void {
  const order = lists.where({ workspaceId, deprecated_at: null }).sort(bySortOrder);
  if (!order.some(({ id }) => id === listId)) throw failure('NOT_FOUND');
  moveObjectInArrayInFrontOfAnchor(order, listId, anchorId);
  order.forEach((list, index) => {
    if (list.sortOrder !== index + 1) pushList('update', lists.update(list.id, { sortOrder: index + 1 }), { toSender: true });
  });
}

/** Moves a list to the end of another workspace, or behind a list there. */
export function moveList(list: List, workspaceId: number, anchorId?: number): List {
  if (workspaceId !== list.workspaceId) {
    const former = userIdsOf({ listId: list.id });
    const last = Math.max(0, ...lists.where({ workspaceId }).map(({ sortOrder }) => sortOrder));
    const place = { listId: list.id, workspaceId: null };
    const moved = endFormMails([place], () => lists.update(list.id, { workspaceId, sortOrder: Math.floor(last) + 1 }));
    if (anchorId === undefined) pushList('update', moved, { toSender: true });
    stopAutomationsOfMoved({ listId: list.id });
    syncAccesses(...new Set([...former, ...userIdsOf({ listId: list.id })]));
  }
  if (anchorId !== undefined) sortList(workspaceId, list.id, anchorId);
  const moved = found(lists.get(list.id));
  if (anchorId !== undefined) pushList('update', moved, { toSender: true });
  return moved;
}
