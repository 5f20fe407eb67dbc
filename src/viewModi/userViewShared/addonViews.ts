/** Shared by the views of assigned and of tagged entries, and in part by those of due tasks. */
import { uniq } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { AddItemControlConfig } from '../../entries/contracts';
import type { Screen } from './userViewFrame';

const MAX_RECENT_LISTS = 5;

/** Stores the lists that were last selected in the add-entry control, most recent first. */
export function rememberRecentLists(
  { $injector }: Screen,
  getIds: () => number[] | undefined,
  saveIds: (listIds: number[]) => void,
): Pick<AddItemControlConfig, 'onListSelected' | 'getRecentLists'> {
  // the control offers more lists than the view shows
  const { listsById$ } = $injector.get('WorkspacesAndListsLiveCache');
  const getLists = (ids: number[]) => ids.flatMap((id) => (Number.isInteger(id) && listsById$.getValue()[id]) || []);
  return {
    getRecentLists: () => getLists(getIds() ?? []),
    onListSelected({ list }) {
      if (!list) return console.warn('Collection not found.');
      const lists = getLists(uniq([list.id, ...(getIds() ?? [])]));
      saveIds(lists.slice(0, MAX_RECENT_LISTS).map(({ id }) => id));
    },
  };
}

/** A hint that is shown until the user dismisses it. */
export function makeOnboarding({ $injector }: Screen, setting: 'userAssignmentsInfoDismissed' | 'userTagsInfoDismissed') {
  const TavrinStore = $injector.get('TavrinStore');
  const visible$ = ObservableValue($injector.get('AuthenticationService').getUserSettings()[setting] === false);
  return {
    visible$,
    dismiss() {
      visible$.setValue(false);
      void TavrinStore.dispatch(TavrinStore.currentUser().updateSettings({ [setting]: true }));
    },
  };
}

/** Writes every change into the URL without reloading. */
export function showInUrl(
  { $injector, $scope }: Screen,
  parameter: 'assignedToUserId' | 'filterByTagId',
  value$: ReadOnlyObservableValue<number | null | undefined>,
) {
  onScopeEnd(
    $scope,
    value$.onChange((value) => void $injector.get('$state').go('.', { [parameter]: value ?? null }, { location: 'replace' })),
  );
}
