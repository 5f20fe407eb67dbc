import type { Transition } from '@uirouter/angularjs';
import { debounce, isEqual } from 'lodash-es';
import { followToday } from '../../binding/dates/today';
import { offerDrafts } from '../../binding/texts/offerDrafts';
import { getFocused, isTextField, isUsingKeyboard } from '../../binding/utils/focus';
import { allElementsFilterId } from '../../shared/constants/filters';
import type { ListElement, ListEntry, User, View } from '../../shared/records';
import { dependsOnDay } from '../../shared/utils/filters/filterTrees';
import { shareNodePositions } from '../../shared/utils/views/shareNodePositions';
import type { EntryChanges } from '../../shell/contracts';
import type { ListFilter } from '../contracts';
import { getMatchingEntries } from '../selection/matchingEntries';
import { fromTree } from './initialFilter';
import type { ListPage } from './listPage';
import { adjustment } from './setUp';

const isListState = (state?: { name?: string }) => state?.name === 'list' || state?.name === 'list.entry';

/** Reloads the page when the URL selects another view. */
export function reloadOnViewChange({ $injector, reload, onEnd }: ListPage) {
  onEnd(
    $injector.get('$transitions').onSuccess({ from: isListState, to: isListState }, (transition: Transition) => {
      const [from, to] = [transition.params('from'), transition.params('to')];
      if (from.listShortId !== to.listShortId || from.v === to.v || transition.options().custom === adjustment) return;
      reload();
    }) as () => void,
  );
}

/** Selects another view if the current one is deleted. */
export function followViews({ list, $injector, hasEnded, awaitNavigation, onEnd }: ListPage) {
  const { getView } = $injector.get('CollectionService');
  const TavrinUrlService = $injector.get('TavrinUrlService');
  const model = $injector.get('TavrinStore').listViews({ listId: list.id });
  const isThere = (views: readonly View[]) => views.some(({ uuid }) => uuid === getView()?.uuid);

  const stop = model.stream(async (streamed) => {
    const view = getView();
    for (const record of streamed) if (record.uuid === view?.uuid) shareNodePositions(record, view);
    if (!view || isThere(streamed)) return;
    // the stream may report a change before all views have loaded
    const views = await model.load();
    await awaitNavigation();
    const shown = getView();
    if (hasEnded() || !shown || isThere(views)) return;
    const replacement = views.find(({ type }) => type === shown.type) ?? views[0];
    if (!replacement) return;
    stop();
    // open editors offer their texts themselves
    $injector.get('$rootScope').$broadcast('tavrin-view-deleted', shown);
    offerDrafts($injector, ({ uuid }) => uuid === shown.uuid, shown.name, shown.uuid);
    const isEntryOpen = TavrinUrlService.state$.getValue().name === TavrinUrlService.getEntryStateName();
    const go = isEntryOpen ? TavrinUrlService.goToEntryState : TavrinUrlService.goToViewState;
    go({ viewShortId: replacement.shortId });
  });
  onEnd(stop);
}

/** The words of the page depend on the list: one of tasks counts tasks, not entries. */
export function followList({ list, $injector, onEnd }: ListPage) {
  const { setList } = $injector.get('CollectionService');
  onEnd($injector.get('TavrinStore').list({ id: list.id }).subscribe(setList, { catchUp: true }));
}

/**
 * Removes the conditions on fields that no longer exist, because they would hide every entry, and renews the other fields. Conditions on
 * fields that the filter has not known apply from now on. The device may get a new view before the new fields in its filter.
 */
function updateFields(page: ListPage, filter: ListFilter, elements: readonly ListElement[]) {
  const removed = filter.findTerms().filter((term) => {
    if (term.element.id === allElementsFilterId) return false;
    const element = elements.find(({ id }) => id === term.element.id);
    if (element) term.element = element;
    return !element;
  });
  if (removed.length > 0) filter.removeTerms(removed);
  const complete = fromTree(page, filter.serializeToJSON().filterTree!, elements);
  if (complete.findTerms().length > filter.findTerms().length) filter.setTermTree(complete.getTermTree());
  else if (removed.length > 0) filter.filterCriteriaChanged();
}

export function followElements(page: ListPage) {
  const { list, $injector, onEnd } = page;
  const { getFilterFor, setElements } = $injector.get('CollectionService');
  onEnd(
    $injector
      .get('TavrinStore')
      .elements({ listId: list.id })
      // a field may have been added while the view's code was loading
      .subscribe(
        ({ elements }) => {
          setElements(elements);
          const filter = getFilterFor({ listId: list.id });
          if (filter) updateFields(page, filter, elements);
        },
        { catchUp: true },
      ),
  );
}

/** Reloads the page when a field is removed without which the view cannot be shown. The page then says which fields are missing. */
export function followRequiredElements(
  { list, $injector, reload, onEnd }: ListPage,
  areThere: (elements: readonly ListElement[]) => boolean,
) {
  onEnd(
    $injector
      .get('TavrinStore')
      .elements({ listId: list.id })
      .subscribe(({ elements }) => {
        if (!areThere(elements)) reload();
      }),
  );
}

/** For lists that are not available offline, changed or restored entries that are not loaded are also reported as added. */
const isNew = ({ created_at, updated_at }: ListEntry) => !(Date.parse(String(updated_at)) - Date.parse(String(created_at)) > 60_000);

/** Reloads the page at midnight if its filter depends on the date, such as "Today" or "Overdue". */
export function followDay({ $injector, reload, onEnd }: ListPage, scope: angular.IScope) {
  const { getFilter } = $injector.get('CollectionService');
  onEnd(
    followToday(scope).onChange(() => {
      if (dependsOnDay(getFilter()?.findTerms() ?? [])) reload();
    }),
  );
}

/** Updates both totals until the view loads again. An entry that is reported twice is counted once. */
export function followEntryCounts({ list, $injector, hasEnded, onEnd }: ListPage) {
  const CollectionService = $injector.get('CollectionService');
  const services = {
    CollectionService,
    TavrinStore: $injector.get('TavrinStore'),
    AuthenticationService: $injector.get('AuthenticationService'),
  };

  /** Remembers by UUID whether an entry was last counted as added or as removed. */
  const makeCounter = (getCount: () => number, setCount: (count: number) => void) => {
    const last = new Map<string, number>();
    return (entries: readonly ListEntry[], step: 1 | -1) => {
      let difference = 0;
      for (const { uuid } of entries) {
        if (last.get(uuid) !== step) difference += step;
        last.set(uuid, step);
      }
      // set the count once for all entries: an import adds thousands, and every new count is drawn
      if (difference !== 0) setCount(getCount() + difference);
    };
  };
  const count = makeCounter(CollectionService.countEntries, CollectionService.setEntriesCount);
  const countFiltered = makeCounter(CollectionService.countFilteredEntries, CollectionService.setFilteredEntriesCount);

  const model = services.TavrinStore.entries({ listId: list.id });
  const getTree = () => CollectionService.getFilter()?.buildFilterCriteria();
  /** Incremented with each change, to detect outdated responses. */
  let changes = 0;
  const recountSoon = debounce(async (): Promise<void> => {
    const filter = getTree();
    const changesBefore = changes;
    try {
      const { total, filteredTotal } = await model.count({ filter });
      if (hasEnded()) return;
      if (changesBefore !== changes) return void recountSoon();
      CollectionService.setEntriesCount(total);
      // if the filter has changed, the view counts the entries itself
      if (isEqual(filter, getTree())) CollectionService.setFilteredEntriesCount(filteredTotal);
    } catch (error) {
      // keep the number until the next change
      console.info(error);
    }
  }, 500);
  onEnd(recountSoon.cancel);

  /**
   * Entries that have left the list. They can come back as changed ones, for example when a move to another list is undone. Changes of
   * archived entries, such as the server's response to the move, are also reported.
   */
  const gone = new Set<string>();
  const isBack = ({ uuid, deprecated_at }: ListEntry) => !deprecated_at && gone.delete(uuid);

  onEnd(
    model.subscribe(({ added, changed, removed }: EntryChanges) => {
      changes += 1;
      // it is unknown whether an entry that is not loaded was there before, and whether a changed one matched the filter
      if (changed?.length || added?.length || removed?.length) void recountSoon();
      const back = [...(added ?? []), ...(changed ?? [])].filter(isBack);
      for (const { uuid } of removed ?? []) gone.add(uuid);
      for (const [entries, step] of [
        [[...(added ?? []).filter(isNew), ...back], 1],
        [removed ?? [], -1],
      ] as const) {
        if (entries.length === 0) continue;
        count(entries, step);
        countFiltered(getMatchingEntries(entries, list.id, services), step);
      }
    }),
  );
}

/** Reloads the view after changes that are too large for single events: immediately if the user has made them, otherwise on request. */
export function followLargeChanges({ list, $injector, hasEnded, reload, onEnd }: ListPage) {
  const TavrinStore = $injector.get('TavrinStore');
  const ToastService = $injector.get('ToastService');
  const { instant } = $injector.get('$translate');
  const listId = list.id;

  function offerToReload(user?: User) {
    if (hasEnded()) return;
    const toast = ToastService.create({
      type: ToastService.DEFAULT,
      uniqueKey: `tavrin-offer-to-reload-entries-of-list-${listId}`,
      title: instant('LIST_SYNCHRONIZATION.RELOAD_LIST'),
      message: user
        ? instant('LIST_SYNCHRONIZATION.MANY_ENTRIES_CHANGED_BY_USER', { user: user.fullname })
        : instant('LIST_SYNCHRONIZATION.MANY_ENTRIES_CHANGED'),
      showReloadButton: true,
      onReloadButtonClicked() {
        toast.dismiss();
        reload();
      },
      onClick: false,
    });
    onEnd(() => toast.dismiss());
  }

  async function synchronizeWithToast() {
    const toast = ToastService.create({
      type: ToastService.DEFAULT,
      uniqueKey: `tavrin-synchronizing-entries-of-list-${listId}`,
      message: instant('LIST_SYNCHRONIZATION.SYNCHRONIZING_CHANGES'),
      showSpinner: true,
    });
    try {
      await TavrinStore.triggerListSynchronization({ listId });
    } finally {
      toast.dismiss();
    }
  }

  /** Rights can change at any time. A reload closes editors, and what somebody went on typing would be lost. */
  async function waitForTyping() {
    if (isUsingKeyboard()) while (isTextField(getFocused()) && !hasEnded()) await $injector.get('$timeout')(500);
  }

  onEnd(
    TavrinStore.entries({ listId }).onReloadNeeded(async (user) => {
      const isOwnChange = Boolean(user) && user?.id === $injector.get('AuthenticationService').currentUser?.id;
      try {
        if (await TavrinStore.isListAvailableOffline({ listId })) {
          await (isOwnChange ? synchronizeWithToast() : TavrinStore.triggerListSynchronization({ listId }));
        }
      } catch {
        // keep the current data; the next change tries again
        return;
      }
      if (!isOwnChange) return offerToReload(user);
      await waitForTyping();
      reload();
    }),
  );
}
