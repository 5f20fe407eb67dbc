/** Shared by the three grids: their inputs, the data behind their cards, and their writes. */

import { isEqual, keyBy, mapValues, uniq } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { internalDateFormat } from '../../shared/constants/formats';
import { type Moment, moment } from '../../shared/dateTime';
import type { List, ListElement, ListEntry } from '../../shared/records';
import type { Permission } from '../../shared/roles';
import { getDateFormat } from '../../shared/utils/dates/dates';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getEntryValue, toEntryValues } from '../../shared/utils/entries/entryValue';
import { toFilterTree } from './calendarServices';
import type { ByListId, CalendarAggregations, CalendarEvent, CalendarSource, DateRange, ExternalCalendar } from './contracts';
import { type DateChanges, formatDate, isScheduled, readStoredDate, type ScheduledDate, toUpdate, unscheduled } from './dateWrites';
import { toDayNumber } from './days';

/**
 * A stream whose value may be null or undefined. The readers below cope through optional chaining,
 * or through `keyBy` and `uniq`, which turn a missing array into an empty object or array.
 */
type Input<Value> = ReadOnlyObservableValue<Value | null | undefined>;

export interface GridInputs {
  selectedDate$: Observable<Moment>;
  currentRange$: Observable<DateRange | undefined>;
  calendarEvents$: Input<CalendarEvent[]>;
  aggregations$: Input<CalendarAggregations>;
  filterIsActive$?: Input<boolean>;
  dateElementsByListId$: Input<ByListId<ListElement>>;
  listElementsByListId$: Input<ByListId<ListElement[]>>;
  sources$: Input<readonly CalendarSource[]>;
  externalCalendars$: Input<readonly ExternalCalendar[]>;
  badgeConfig$: Input<{ imagePosition: string; maxListElements: number | 'MAX' }>;
  /** True for the calendar of a single list, false for the one across lists. */
  localCalendar: boolean;
}

interface NewEntryDates {
  date: Moment;
  endDate?: Moment;
  hasTime?: boolean;
  /** The dialog drops down from this element. */
  toggleElement?: Element;
  /** Preselects the first list even when there are several to choose from. */
  preselectList?: boolean;
}

const clockInterval = 60_000;

/**
 * Whatever this starts (subscriptions, the clock, colour requests) is released when `scope` ends,
 * so the returned context must not outlive that scope.
 */
export function makeGridContext(scope: angular.IScope, $injector: Injector, inputs: GridInputs) {
  const { sources$, dateElementsByListId$, listElementsByListId$, localCalendar } = inputs;
  const TavrinStore = $injector.get('TavrinStore');
  const liveCache = $injector.get('WorkspacesAndListsLiveCache');
  const AuthenticationService = $injector.get('AuthenticationService');
  const { getAggregationString } = $injector.get('CalendarViewUtils');
  const distinct = { distinctUntilChanged: true };

  // If two sources share a list, `keyBy` keeps the later one, so its colour and filter apply to
  // the entries of both.
  const sourcesByListId$ = computed(scope, [sources$], (sources): ByListId<CalendarSource> => keyBy(sources, 'listId'));
  // Two sources may draw on the same list, hence `uniq`. Without sources this is an empty array,
  // so the followers below need no null check.
  const listIds$ = computed(scope, [sources$], (sources) => uniq(sources?.map(({ listId }) => listId)), distinct);

  /** The lists of the sources. The live cache alone is not enough: it lacks public lists and lists of other editions. */
  const listsById$ = ObservableValue<ByListId<List>>({});
  // Grows only: a list whose source is removed stays subscribed, and stays in `listsById$`, until
  // the scope ends. Code that needs the current sources must go by `listIds$` or
  // `sourcesByListId$`.
  const listSubscriptions = new Map<number, Unsubscribe>();
  // Publishes a new map instead of changing the old one, so anyone still holding the former value
  // keeps a consistent snapshot.
  const setList = (list: List) => listsById$.setValue({ ...listsById$.getValue(), [list.id]: list });
  /** Redraws the cards of a list only if its settings have changed, since nothing else of the list shows on them. */
  function onListChanged(list: List) {
    // A list that is not stored yet compares as undefined settings, so its first delivery passes
    // if it has settings. After that, a change outside the settings is dropped, and the stored
    // list can lag behind the store in its other properties.
    if (!isEqual(list.settings, listsById$.getValue()[list.id]?.settings)) setList(list);
  }
  // Started without being awaited, so it has to handle its own failure; otherwise one list that
  // cannot be loaded would cause an unhandled rejection. The other lists load independently.
  async function loadList(id: number) {
    try {
      const list = await liveCache.getList({ id }, { loadIfNotInCache: true });
      if (list) setList(list);
    } catch (error) {
      console.warn('The list of a calendar source could not be loaded; its cards stay plain.', error);
    }
  }
  onScopeEnd(
    scope,
    listIds$.stream((ids) => {
      // Handles new ids only. If the ids go from 3, 5 to 5, 8, just list 8 is subscribed and
      // loaded, and the subscription of list 3 remains.
      for (const id of ids.filter((id) => !listSubscriptions.has(id))) {
        listSubscriptions.set(id, TavrinStore.list({ id }).subscribe(onListChanged));
        void loadList(id);
      }
    }),
    () => {
      for (const unsubscribe of listSubscriptions.values()) unsubscribe();
    },
  );

  // Returns a map from list id to whether the current user holds the permission. It starts empty,
  // so a list counts as not permitted until its first answer arrives. Each call keeps
  // subscriptions of its own.
  function followPermission(permission: Permission) {
    const granted$ = ObservableValue<ByListId<boolean>>({});
    const subscriptions = new Map<number, Unsubscribe>();
    function subscribe({ id, workspaceId }: List) {
      const stream = TavrinStore.currentUser().hasPermissionsStream({ listId: id, workspaceId, permissions: [permission] });
      return stream.subscribe((isGranted) => granted$.setValue({ ...granted$.getValue(), [id]: isGranted }));
    }
    onScopeEnd(
      scope,
      listsById$.stream((lists) => {
        // `setList` publishes the whole map again for each list that arrives or changes, so lists
        // already followed have to be skipped here or they would be subscribed repeatedly.
        for (const list of Object.values(lists)) if (list && !subscriptions.has(list.id)) subscriptions.set(list.id, subscribe(list));
      }),
      () => {
        for (const unsubscribe of subscriptions.values()) unsubscribe();
      },
    );
    return granted$.readOnly();
  }
  const mayUpdateByListId$ = followPermission('updateListEntries');
  // One permitted list is enough. It asks for the current ids instead of scanning the granted map,
  // because that map also keeps lists whose source is gone. Without sources the result is false.
  const mayCreate$ = computed(scope, [followPermission('createListEntries'), listIds$], (granted, ids) => ids.some((id) => granted[id]));

  /** The first label field of each list, not counting the one that marks a task as done. */
  const labelElementsByListId$ = computed(scope, [listsById$, listElementsByListId$], (lists, listElementsByListId) =>
    mapValues(lists, (list) => {
      const listElements = list && listElementsByListId?.[list.id];
      if (!listElements) return undefined;
      const categories = TavrinStore.getEcMap();
      // Without task data the comparison below is against undefined, which excludes no field, so
      // the first label field wins.
      const taskData = $injector.get('utils').getTaskData({ list, listElements, elementcategories: Object.values(categories) });
      return listElements.find(
        (element) => getElementCategoryName(element, categories) === 'Categories' && element.id !== taskData?.listElement.id,
      );
    }),
  );
  const externalCalendarsByUuid$ = computed(
    scope,
    [inputs.externalCalendars$],
    (calendars): Record<string, ExternalCalendar | undefined> => keyBy(calendars, 'uuid'),
  );

  /** Returns the colour of the event's source or calendar, else that of the entry's first label. */
  function getColor({ listEntry, externalEvent }: CalendarEvent): string | undefined {
    // Events without a list entry take the colour of their external calendar, and have none if
    // that calendar is no longer among the inputs.
    if (!listEntry) return externalEvent && externalCalendarsByUuid$.getValue()[externalEvent.calendarUuid]?.color;
    const element = labelElementsByListId$.getValue()[listEntry.listId];
    const labelIds = getEntryValue(listEntry, element, 'categories');
    // The search runs in the order of the field's predefined categories, not of the entry's
    // labels. If the field defines 1 (red) before 2 (blue), an entry labelled 2, 1 becomes red. A
    // source with a colour takes precedence over this.
    return (
      sourcesByListId$.getValue()[listEntry.listId]?.color ??
      element?.elementData?.predefinedCategories?.find(({ id }) => labelIds?.includes(id))?.colorHex
    );
  }

  /** Placeholders and drag overlays are not entry cards, so the grid provides their colours for the colourful entries add-on. */
  const colorfulEntries = $injector.get('TavrinColorfulEntriesService');
  let colorRequests: Unsubscribe[] = [];
  // Makes the new requests before it releases the former ones, so a list contained in both maps is
  // covered by a request at every moment.
  function requestColors(lists: ByListId<List>) {
    const former = colorRequests;
    colorRequests = Object.values(lists).flatMap((list) => (list ? colorfulEntries.requestColorsForList(list) : []));
    for (const release of former) release();
  }
  // The empty map at the end of the scope makes no new requests and releases those still held.
  onScopeEnd(scope, listsById$.stream(requestColors), () => requestColors({}));

  // Returns null until both the list and its fields are known.
  function getColorfulCategoryId(listEntry: ListEntry) {
    const [list, listElements] = [listsById$.getValue()[listEntry.listId], listElementsByListId$.getValue()?.[listEntry.listId]];
    return list && listElements ? colorfulEntries.getColorfulCategoryId({ list, listElements, listEntry }) : null;
  }

  const currentTime$ = ObservableValue(moment());
  // Ticks are counted from the creation of the context, not from the full minute: a grid created
  // at 10:00:40 updates at 10:01:40.
  const clock = setInterval(() => currentTime$.setValue(moment()), clockInterval);
  onScopeEnd(scope, () => clearInterval(clock));

  /* ------------------------------------------------------------------- writes */

  async function write(entry: ListEntry, getChanges: (stored: ScheduledDate) => DateChanges | null): Promise<void> {
    const dateElement = dateElementsByListId$.getValue()?.[entry.listId];
    const stored = dateElement && readStoredDate(entry, dateElement);
    // Nothing is written if the list has no known date field, if the entry is not scheduled, or if
    // `getChanges` returns null for "no change".
    const changes = stored && isScheduled(stored) && getChanges(stored);
    if (!changes) return;
    // A rejected dispatch is swallowed below, so callers cannot tell from the promise whether the
    // change was kept.
    const action = TavrinStore.entry({ listId: entry.listId, uuid: entry.uuid }).update(toUpdate(stored, changes, dateElement));
    // the store reports a failed update and reverts it
    await TavrinStore.dispatch(action).catch(() => {});
  }

  /** Resolves once the update is saved. Starts from the entry's latest value, since another user may have changed it during the drag. */
  function updateEvent(event: CalendarEvent, getChanges: (stored: ScheduledDate) => DateChanges | null): Promise<void> {
    // Looks the event up again by its key and falls back to the given one if it has left the
    // calendar meanwhile. Events of external calendars have no list entry and resolve at once.
    const { listEntry } = inputs.calendarEvents$.getValue()?.find(({ key }) => key === event.key) ?? event;
    return listEntry ? write(listEntry, getChanges) : Promise.resolve();
  }

  function openListDialog(list: List, { date, endDate, hasTime = false }: NewEntryDates) {
    // Without a known date field the dialog still opens, but with no date filled in.
    const dateElement = dateElementsByListId$.getValue()?.[list.id];
    const values = {
      date: formatDate(date, hasTime),
      ...(endDate && { endDate: formatDate(endDate, hasTime) }),
      ...(hasTime && { hasTime }),
    };
    return $injector.get('EntryService').openCreateEntryDialogForList({
      list,
      listElements: listElementsByListId$.getValue()?.[list.id],
      filterTree: toFilterTree(sourcesByListId$.getValue()[list.id]?.filter),
      entryPrototype: dateElement && (toEntryValues(dateElement, values) as Partial<ListEntry>),
    });
  }

  async function openGlobalDialog(
    ownList: List | undefined,
    { date, endDate, hasTime = false, toggleElement, preselectList }: NewEntryDates,
  ) {
    const sourcesByListId = sourcesByListId$.getValue();
    // Offers just the lists that are sources of this calendar, and drops workspaces left without
    // any.
    const workspaces = (await liveCache.getWorkspacesWithLists())
      .map((workspace) => ({ ...workspace, lists: workspace.lists.filter(({ id }) => sourcesByListId[id]) }))
      .filter(({ lists }) => lists.length > 0);
    // The calendar's own list goes first because the live cache, and so `workspaces`, may not
    // contain it.
    const firstList = ownList ?? workspaces.at(0)?.lists[0];
    // Counts sources, not lists. With one source its list is preselected and the choice is hidden.
    // With three, `preselectList` selects the first but leaves the choice open, and without that
    // flag nothing is preselected.
    const hasOneSource = sources$.getValue()?.length === 1;
    const dialog = await $injector.get('appConfig').getInContext('GlobalAddEntryDialog')?.({
      getWorkspacesWithLists: () => workspaces,
      date$: { date, hasTime, ...(endDate && { endDate }) },
      getFilterForList: ({ listId }: { listId: number }) => sourcesByListId[listId]?.filter ?? null,
      // Read when the dialog asks, so it reflects the current fields, whereas the filters above
      // come from the sources as they were when the dialog was requested.
      getDateElementForList: ({ id }: List) => dateElementsByListId$.getValue()?.[id],
      ...(firstList && (hasOneSource || preselectList) && { selectedList: firstList, showListSelection: !hasOneSource }),
    });
    return dialog?.open(toggleElement && { mode: 'dropdown', toggleElement });
  }

  /** Resolves once the dialog is closed. */
  async function createNewListEntry(dates: NewEntryDates): Promise<void> {
    if (!mayCreate$.getValue()) return;
    // Undefined across lists, and also in a local calendar whose list has not loaded yet; both
    // cases lead to the global dialog.
    const list = localCalendar ? listsById$.getValue()[listIds$.getValue()[0]] : undefined;
    const usesOwnDialog = list && $injector.get('EntryService').useDialogForCreationOfEntriesInList({ list });
    try {
      await ignoreCancel(usesOwnDialog ? openListDialog(list, dates) : openGlobalDialog(list, dates));
    } catch (error) {
      // the dialog has told the user; the gesture that waits for this promise must still end
      console.error('The calendar could not create an entry.', error);
    }
  }

  const filterIsActive$ = inputs.filterIsActive$ ?? ObservableValue(false);

  return {
    listsById$: listsById$.readOnly(),
    sourcesByListId$,
    externalCalendarsByUuid$,
    labelElementsByListId$,
    getColor,
    getColorfulCategoryId,
    badgeConfig$: inputs.badgeConfig$,
    timeFormat$: computed(scope, [AuthenticationService.currentUser$], () =>
      getDateFormat('time', AuthenticationService.getUserSettings()),
    ),
    mayUpdateByListId$,
    mayCreate$,
    /** The key of the event that is being dragged, whose cards are faded. */
    draggedKey$: ObservableValue<string>(),
    /** Updated every minute. */
    currentTime$: currentTime$.readOnly(),
    /** As a day number. */
    today$: computed(scope, [currentTime$], toDayNumber),
    /** The number of events for a day's header. Empty for a day without events. */
    getCount$: computed(
      scope,
      [inputs.aggregations$, filterIsActive$],
      (aggregations, filterIsActive) =>
        (date: Moment, day = date.format(internalDateFormat)) =>
          aggregations?.[day] ? getAggregationString({ date, aggregations, filterIsActive: Boolean(filterIsActive) }) : '',
    ),

    updateEvent,
    // Writes from the entry as passed in, without the lookup by key that `updateEvent` does. An
    // entry that has no date is left alone.
    unscheduleListEntry: (entry: ListEntry) => write(entry, () => unscheduled),
    createNewListEntry,
  };
}

/**
 * Derived from the factory, so a member added to the returned object appears here without a second
 * declaration.
 */
export type GridContext = ReturnType<typeof makeGridContext>;
