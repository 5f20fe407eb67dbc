/*
 * Derives what a user calendar shows from its stored settings and from the lists in the live
 * cache. Stored sources are first reduced to those with a known list, and the list elements, date
 * elements and count are built on this reduced set. External calendars have no list, so they pass
 * through unfiltered and join in just for the count. The small helpers above the main function
 * decide visibility, colour and the text of the count.
 */
import { minBy } from 'lodash-es';
import { computed } from '../../binding/screen';
import { categoryColors } from '../../shared/constants/lists';
import type { ListElement } from '../../shared/records';
import type { ViewModel } from '../../workspaces/contracts';
import { distinct, followListElements, followView, type Screen } from '../userViewShared/userViewFrame';
import type { ColorCounts, UserCalendarViewSettings } from './contracts';

/**
 * A missing value counts as visible, so just an explicit false hides a calendar.
 */
export const isVisible = ({ visible }: { visible?: boolean }) => visible !== false;

/** Returns the least used colour. If several are equally rare, the first in the table. */
export const getLeastUsedColor = (counts: ColorCounts = {}) => minBy(categoryColors, ({ colorHex }) => counts[colorHex] ?? 0)!.colorHex;

/** Returns "4 calendars", or "3/4 calendars" while one is hidden. */
export function getCountText(calendars: readonly { visible?: boolean }[], translate: (id: string, values: object) => string) {
  // With three calendars of which one is hidden, numbers becomes "2/3". With none hidden it is
  // "3".
  const [total, shown] = [calendars.length, calendars.filter(isVisible).length];
  return translate('USER_CALENDAR_VIEW.SOURCES_PANEL.COUNT', { total, numbers: `${shown < total ? `${shown}/` : ''}${total}` });
}

/** Provides the lists and feeds of a user calendar. Leaves out sources whose list the user cannot see, but keeps them stored. */
export function followCalendarSources(screen: Screen, view: ViewModel) {
  const { $injector, $scope } = screen;
  const { listsById$ } = $injector.get('WorkspacesAndListsLiveCache');
  const { followSetting, saveSettings } = followView<UserCalendarViewSettings>($scope, view);
  // The full stored list. Code that changes sources and saves them has to start from this one,
  // because saving the reduced sources$ would delete the entries whose list is not visible at the
  // moment.
  const storedSources$ = followSetting('sources', []);
  const externalCalendars$ = followSetting('externalCalendars', []);
  // Depends on the cache as well, so a source appears or disappears when its list does, without a
  // change to the settings.
  const sources$ = computed(
    $scope,
    [storedSources$, listsById$],
    (stored, listsById) => stored.filter(({ listId }) => listsById[listId]),
    distinct,
  );
  // The elements are requested by list id, so the sources are reduced to objects with just that
  // id.
  const listElementsByListId$ = followListElements(
    screen,
    computed($scope, [sources$], (sources) => sources.map(({ listId }) => ({ id: listId }))),
  );

  // In dateElementsByListId$, a list has the value undefined while its elements are loading or if
  // the stored date field no longer exists, so readers must handle that case. The count uses
  // sources$, which means that sources with an unavailable list are not included in the total.
  return {
    saveSettings,
    storedSources$,
    sources$,
    externalCalendars$,
    listsById$,
    listElementsByListId$,
    dateElementsByListId$: computed(
      $scope,
      [sources$, listElementsByListId$],
      (sources, elements): Record<number, ListElement | undefined> =>
        Object.fromEntries(
          sources.map(({ listId, dateElementId }) => [listId, elements?.[listId]?.find(({ id }) => id === dateElementId)]),
        ),
      distinct,
    ),
    countText$: computed($scope, [sources$, externalCalendars$], (sources, feeds) =>
      getCountText([...sources, ...feeds], (id, values) => $injector.get('$translate').instant(id, values)),
    ),
  };
}
