/*
 * Loads the virtual occurrences of the lists that have a date field, for the current range, and
 * returns an observable of those that pass the filter of their list. `loaded$` holds the
 * unfiltered result, so a changed filter only recomputes the returned value and needs no new
 * request. New lists or a new range load at once, while changes of entries and recurrence rules go
 * through a debounced reload. The subscriptions and a pending reload end with the scope.
 */
import { debounce } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { makeLoadFailure } from '../../binding/failedLoad';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import { CODES, type FilterTree, type List, type ListEntry } from '../../shared/records';
import { getOccurrenceKey } from '../../shared/utils/entries/occurrences';
import type { DateRange } from './taskViews';
import { distinct, followListElements, type ListWithElements, type Screen, type UserViewFrame } from './userViewFrame';

interface Options {
  frame: UserViewFrame;
  lists$: ReadOnlyObservableValue<List[]>;
  range$: ReadOnlyObservableValue<DateRange>;
  /** Throws if the filter does not fit the list. */
  getFilterTree(source: ListWithElements): FilterTree | undefined;
  filterDependencies$: ReadOnlyObservableValue<unknown>;
}

const reloadMilliseconds = 300;

/**
 * Provides the coming occurrences of recurring entries, which the server has not created as entries yet, as calendars show them. They are
 * dated by the first date field of their list.
 */
export function followComingOccurrences(screen: Screen, { frame, lists$, range$, getFilterTree, filterDependencies$ }: Options) {
  const { $injector, $scope } = screen;
  const TavrinStore = $injector.get('TavrinStore');
  const elementsByListId$ = followListElements(screen, lists$);
  const sources$ = computed(
    $scope,
    [elementsByListId$],
    (elementsByListId) =>
      Object.entries(elementsByListId ?? {}).flatMap(([listId, elements]) => {
        const date = elements.find((element) => frame.getCategoryName(element) === 'Date');
        // Lists without a date field are dropped here, so nothing is requested or subscribed for
        // them. The keys of an object are strings, hence the conversion back to a number.
        return date ? { listId: Number(listId), dateElementId: date.id } : [];
      }),
    distinct,
  );
  const loaded$ = ObservableValue.withOptions<ListEntry[]>([], distinct);

  const failure = makeLoadFailure($scope, $injector, load);
  /** Without any recurrence, nothing is missing offline. */
  async function reportFailure() {
    const rules = await Promise.all(sources$.getValue().map(({ listId }) => TavrinStore.recurrenceRules({ listId }).load()));
    // A failed request is only worth a message if at least one of the lists has an automatic
    // recurrence.
    if (!rules.flat().some(({ type }) => type === CODES.recurrence.types.auto)) return;
    const message = $injector.get('$translate').instant('CALENDAR_VIEW.LOAD_FAILED');
    failure.show({ message, uniqueKey: 'tavrin-coming-occurrences--loading-failed' });
  }

  // Numbers the requests so that only the newest may change the state. If the range changes twice
  // quickly, the answer to request 1 is dropped when it arrives after request 2 has started.
  let latestRequest = 0;
  async function load() {
    const request = ++latestRequest;
    const { from, to } = range$.getValue();
    const sources = sources$.getValue();
    // The counter has already been raised at this point, so an older request that is still running
    // cannot fill the emptied result again.
    if (sources.length === 0) return loaded$.setValue([]);
    try {
      const range = { start: from.toISOString(), end: to.toISOString() };
      const { virtualOccurrences } = await TavrinStore.globalEntries().loadForCalendarView({ sources, range, limitPerDay: 0 });
      // The code after an `await` runs outside of a digest, so the bindings would not notice the
      // new value without `inDigest`.
      if (request === latestRequest) inDigest($scope, () => loaded$.setValue(virtualOccurrences));
    } catch {
      if (request === latestRequest) await reportFailure();
    }
  }
  const reloadSoon = debounce(() => void load(), reloadMilliseconds);

  function onEntriesChanged(changed: readonly ListEntry[]) {
    const recurring = changed.filter(({ occurrence }) => occurrence);
    if (recurring.length === 0) return;
    // the stored entry replaces the virtual one
    const stored = new Set(recurring.map(getOccurrenceKey));
    // Dropped at once, since the stored and the virtual entry would otherwise both be visible
    // until the debounced reload has finished. Removed and deleted entries pass through here too.
    loaded$.setValue(loaded$.getValue().filter((entry) => !stored.has(getOccurrenceKey(entry))));
    reloadSoon();
  }

  let ends: (() => void)[] = [];
  const release = () => {
    // `splice(0)` empties the array while handing out its functions, so a second call of `release`
    // does not end a subscription twice.
    for (const end of ends.splice(0)) end();
  };
  function follow() {
    // The subscriptions belong to the former set of lists and must end before new ones are made,
    // or entries would be reported twice.
    release();
    ends = sources$.getValue().flatMap(({ listId }) => {
      const entries = TavrinStore.entries({ listId });
      return [
        entries.subscribe(({ added, changed, removed, deleted }) =>
          onEntriesChanged([added, changed, removed, deleted].flatMap((some) => some ?? [])),
        ),
        entries.onReloadNeeded(reloadSoon),
      ];
    });
    void load();
  }
  const onRuleChanged = (_event: unknown, { listId }: { listId: number }) =>
    void (sources$.getValue().some((source) => source.listId === listId) && reloadSoon());
  // `release` reads `ends` when it is called and so ends the latest subscriptions. Cancelling the
  // debounced function keeps a waiting reload from starting after the scope has ended.
  onScopeEnd(
    $scope,
    sources$.stream(follow),
    range$.onChange(load),
    $injector.get('$rootScope').$on('tavrin-recurrence-rule-added', onRuleChanged),
    $injector.get('$rootScope').$on('tavrin-recurrence-rule-removed', onRuleChanged),
    release,
    reloadSoon.cancel,
  );

  const elementcategories = Object.values(TavrinStore.getEcMap());
  const { currentUser$ } = $injector.get('AuthenticationService');
  const { tagAssignments$ } = $injector.get('TavrinUserTagsService');
  function findMatching(list: List): readonly ListEntry[] {
    const { id: listId } = list;
    const listEntries = loaded$.getValue().filter((entry) => entry.listId === listId);
    const listElements = elementsByListId$.getValue()?.[listId];
    if (listEntries.length === 0 || !listElements) return [];
    let filter: FilterTree | undefined;
    try {
      filter = getFilterTree({ list, listElements });
    } catch {
      return []; // the user's filter does not fit the list
    }
    const [currentUser, userTagAssignments] = [currentUser$.getValue(), tagAssignments$.getValue()];
    // An undefined filter means that the view leaves this list out, so it yields nothing rather
    // than everything.
    return filter
      ? TavrinStore.entries({ listId }).applyFilterSync({
          listEntries,
          filter,
          listElements,
          elementcategories,
          currentUser,
          userTagAssignments,
        })
      : [];
  }
  // `findMatching` reads `loaded$` and `elementsByListId$` by `getValue`, so both must be listed
  // here for the result to follow them.
  return computed($scope, [lists$, loaded$, filterDependencies$, elementsByListId$], (lists) => lists.flatMap(findMatching), distinct);
}
