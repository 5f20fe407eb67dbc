/*
 * Connects the settings, lists and filters of a user calendar to the calendar engine and the
 * screen. The view's filter and the chosen person are merged into one virtual filter tree, which
 * is then translated into a filter for each list. The lists that get through this translation
 * decide which sources reach the engine. The dialogs opened from here save to the view's settings,
 * and their changes come back through the observables that follow those settings.
 */
import '/templates/viewModi/calendar/user-calendar-view.html';
import { compact, sortBy } from 'lodash-es';
import { followListWithRight } from '../../binding/followRight';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { userAddons } from '../../shared/constants/addons';
import { filterTermModi } from '../../shared/constants/filters';
import type { Moment } from '../../shared/dateTime';
import type { FilterTree, List } from '../../shared/records';
import { combineFilterTrees, isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import { makeCalendarScreen } from '../calendarShared/calendarScreen';
import { distinct, leaveWithAddon, loadOnce, setUpUserView } from '../userViewShared/userViewFrame';
import { followCalendarSources } from './calendarSources';
import type { UserCalendarViewSettings } from './contracts';

/** Shows the dated entries of several lists, and the events of iCal feeds, in one calendar. */
lazyModule('tavrin.viewModi.userCalendar').controller(
  'UserCalendarViewController',
  inject(
    [
      '$injector',
      '$scope',
      '$translate',
      'appConfig',
      'AuthenticationService',
      'CalendarDataLogic',
      'TavrinStore',
      'WorkspacesAndListsLiveCache',
      'initialView',
    ],
    (
      $injector,
      $scope,
      $translate,
      appConfig,
      { currentUser$ },
      CalendarDataLogic,
      TavrinStore,
      { workspacesWithSharedLists$ },
      initialView,
    ) => {
      const screen = { $injector, $scope };
      const frame = setUpUserView<UserCalendarViewSettings>({ ...screen, view: initialView!, fields: ['title', 'persons'] });
      const { view, filterLogic, virtualElements$ } = frame;
      leaveWithAddon(screen, userAddons.USER_CALENDAR.key);
      const { sources$, externalCalendars$, listsById$, listElementsByListId$, dateElementsByListId$, countText$ } = followCalendarSources(
        screen,
        view,
      );
      // Also handed to the filter dialog, so that it need not load the users itself.
      const users$ = loadOnce($scope, () => TavrinStore.users().loadSuggestionsForAssignmentsView({}));
      const filterByUserId$ = frame.followSetting('filterByUserId', null);

      const virtualFilterTree$ = computed(
        $scope,
        [filterLogic.debouncedVirtualFilterTree$, filterByUserId$, frame.followElementsOfKind('Persons')],
        (tree, userId, [persons]): FilterTree => {
          // Without a chosen person, or without a persons field to filter by, the view's own
          // filter passes through unchanged.
          if (!userId || !persons) return tree;
          // Refers to the first persons field only. The term is combined with the existing tree,
          // so for user 12 an entry has to satisfy the view's filter and also contain 12 in that
          // field.
          const term = { elementKey: persons.key, negated: false, modus: filterTermModi.CONTAINS, filterPersons: [userId] };
          return combineFilterTrees(tree, { AND: { TERMS: [term] } }) ?? {};
        },
        distinct,
      );

      /** A list is missing while its fields are loading, if it has lost its date field, or if the filter cannot be applied to it. */
      const filtersByListId$ = computed(
        $scope,
        [virtualFilterTree$, listElementsByListId$, dateElementsByListId$, virtualElements$],
        (tree, elementsByListId, dateElements) => {
          // Each list has one of three states: a tree filters its entries, null shows them all,
          // and a missing key leaves the list out. Code that reads this must therefore test for
          // the key and not for a truthy value.
          const filters: Record<number, FilterTree | null> = {};
          // Object.entries turns the numeric list ids into strings, hence the conversion back.
          // While no fields are loaded, the loop has nothing to visit and the result is empty.
          for (const [listId, listElements] of Object.entries(elementsByListId ?? {})) {
            const list = listsById$.getValue()[Number(listId)];
            if (!list || !dateElements[list.id]) continue;
            try {
              // An empty tree skips the translation, so no list with a date field can drop out
              // while nothing is filtered.
              filters[list.id] = isFilterEmpty(tree) ? null : frame.concretizeFilter({ list, listElements }, tree);
            } catch {
              // no entry of this list can match
            }
          }
          return filters;
        },
        distinct,
      );
      // The sources are selected with `in` because an unfiltered list has the value null. With the
      // filters { 5: null, 7: tree }, sources of lists 5 and 7 stay and one of list 9 is dropped.
      const engine = CalendarDataLogic({
        sources$: computed(
          $scope,
          [sources$, filtersByListId$],
          (sources, filters) => sources.filter(({ listId }) => listId in filters),
          distinct,
        ),
        externalCalendars$,
        listElementsByListId$,
        filtersByListId$,
      });

      // Sorting by list id makes the candidates independent of the order in which sources were
      // added. Ids without a known list are removed by compact.
      const listToFill$ = followListWithRight(
        $scope,
        TavrinStore,
        computed($scope, [sources$, listsById$], (sources, byId) => compact(sortBy(sources, 'listId').map(({ listId }) => byId[listId]))),
        'createListEntries',
      );
      function AddEntryForDateDialog({ date }: { date?: Moment } = {}) {
        const listIds = sources$.getValue().map(({ listId }) => listId);
        const recentLists = sortBy(listIds).map((id) => listsById$.getValue()[id]);
        // Copies each workspace with only the lists of this calendar, then drops those left empty.
        // The order matters: a workspace whose lists are all outside the calendar becomes empty
        // only in the first step.
        const workspaces = workspacesWithSharedLists$
          .getValue()
          .map((workspace) => ({ ...workspace, lists: workspace.lists.filter(({ id }) => listIds.includes(id)) }))
          .filter(({ lists }) => lists.length > 0);
        // Gives undefined if the context offers no such dialog. The date is cloned because startOf
        // changes a moment in place; 14:30 becomes midnight of the same day, marked as having no
        // time.
        return appConfig.getInContext('GlobalAddEntryDialog')?.({
          selectedList: listToFill$.getValue(),
          recentLists,
          // Returns the workspaces as they were when the dialog was opened.
          getWorkspacesWithLists: () => workspaces,
          date$: date && { date: date.clone().startOf('day'), hasTime: false },
          // Looks the field up at the time of the call, and gives null for a list without a date
          // field.
          getDateElementForList: ({ id }: List) => dateElementsByListId$.getValue()[id] ?? null,
          getFilterForList: () => null,
        });
      }

      // The calendar screen is spread first, so a property below replaces one of the same name
      // from it.
      expose($scope, {
        ...makeCalendarScreen($scope, $injector, {
          engine,
          modeId$: frame.followSetting('viewMode', null),
          // The mode lives in the view's settings: it is saved here and comes back through the
          // followed `viewMode`.
          saveModeId: (viewMode) => frame.saveSettings({ viewMode }),
          settings$: computed($scope, [frame.view$], () => view.getSettings()),
          lists: {
            sources$,
            externalCalendars$,
            listElementsByListId$,
            dateElementsByListId$,
            filterIsActive$: computed($scope, [virtualFilterTree$], (tree) => !isFilterEmpty(tree)),
            localCalendar: false,
          },
        }),
        view,
        filterLogic,
        virtualElements$,
        sources$,
        userCalendarsText$: countText$,
        filterByUserId$,
        filterByUserText$: computed($scope, [filterByUserId$, users$, currentUser$], (userId, users, me) => {
          // The order decides the text: no filter, then the current user, then a name. The current
          // user is recognised without the loaded users, while any other person shows as unknown
          // until they are there.
          if (!userId) return $translate.instant('USER_ASSIGNMENTS_VIEW.FILTER.ALL');
          if (userId === me?.id) return $translate.instant('USER_ASSIGNMENTS_VIEW.FILTER.ME');
          return users?.find(({ id }) => id === userId)?.fullname ?? $translate.instant('UNKNOWN_USER');
        }),
        listToFill$,
        AddEntryForDateDialog,
        UserCalendarSourcesDialog: () => $injector.get('UserCalendarSourcesDialog')(view),
        UserCalendarFilterByUserDialog: () => $injector.get('UserCalendarFilterByUserDialog')({ view, users$ }),
      });
    },
  ),
);
