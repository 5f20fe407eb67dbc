import { followResource } from '../../binding/screen';
import type { ListElement } from '../../shared/records';
import type { TavrinStore } from '../../shell/contracts';

/** Whether a field still exists, or has been deleted by somebody else. */
export const followField = (scope: angular.IScope, store: Pick<TavrinStore, 'elements'>, { listId, uuid }: ListElement) =>
  followResource(scope, store.elements({ listId }), true, ({ elements }) => elements.some((element) => element.uuid === uuid));
