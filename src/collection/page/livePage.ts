import type { Transition } from '@uirouter/angularjs';
import { debounce, isEqual } from 'lodash-es';
import type { ListEntry, User, View } from '../../shared/records';
import { shareNodePositions } from '../../shared/utils/views/shareNodePositions';
import type { EntryChanges } from '../../shell/contracts';
import { getMatchingEntries } from '../selection/matchingEntries';
import type { ListPage } from './listPage';
import { adjustment } from './setUp';

const isListState = (state?: { name?: string }) => state?.name === 'list' || state?.name === 'list.entry';

/** Another view in the address brings another page. */
export function reloadOnViewChange({ $injector, reload, onEnd }: ListPage) {
  onEnd(
    $injector.get('$transitions').onSuccess({ from: isListState, to: isListState }, (transition: Transition) => {
      const [from, to] = [transition.params('from'), transition.params('to')];
      if (from.listShortId !== to.listShortId || from.v === to.v || transition.options().custom === adjustment) return;
      reload();
    }) as () => void,
  );
}

/** When the view that is shown has been deleted, another one takes its place. */
export function followViews({ list, $injector, hasEnded, awaitRest, onEnd }: ListPage) {
  const { getView } = $injector.get('CollectionService');
  const TavrinUrlService = $injector.get('TavrinUrlService');
  const model = $injector.get('TavrinStore').listViews({ listId: list.id });
  const isThere = (views: readonly View[]) => views.some(({ uuid }) => uuid === getView()?.uuid);

  const stop = model.stream(async (streamed) => {
    const view = getView();
    for (const record of streamed) if (record.uuid === view?.uuid) shareNodePositions(record, view);
    if (!view || isThere(streamed)) return;
    // the stream may tell of a change before it knows all views
    const views = await model.load();
    await awaitRest();
    const shown = getView();
    if (hasEnded() || !shown || isThere(views)) return;
    const replacement = views.find(({ type }) => type === shown.type) ?? views[0];
    if (!replacement) return;
    stop();
    const isEntryOpen = TavrinUrlService.state$.getValue().name === TavrinUrlService.getEntryStateName();
    const go = isEntryOpen ? TavrinUrlService.goToEntryState : TavrinUrlService.goToViewState;
    go({ viewShortId: replacement.shortId });
  });
  onEnd(stop);
}

export function followElements({ list, $injector, onEnd }: ListPage) {
  const { setElements } = $injector.get('CollectionService');
  onEnd(
    $injector
      .get('TavrinStore')
      .elements({ listId: list.id })
      // a field may have been added while the view's code was loading
      .subscribe(({ elements }) => setElements(elements), { catchUp: true }),
  );
}

/** Of a list that is not kept offline, a changed or restored entry that is not loaded comes as an added one too. */
const isNew = ({ created_at, updated_at }: ListEntry) => !(Date.parse(String(updated_at)) - Date.parse(String(created_at)) > 60_000);

/** Keeps both totals current between two loads of the view. An entry that is reported twice counts once. */
export function followEntryCounts({ list, $injector, hasEnded, onEnd }: ListPage) {
  const CollectionService = $injector.get('CollectionService');
  const services = {
    CollectionService,
    TavrinStore: $injector.get('TavrinStore'),
    AuthenticationService: $injector.get('AuthenticationService'),
  };

  /** Remembers by uuid whether an entry was last counted as added or as removed. */
  const makeCounter = (getCount: () => number, setCount: (count: number) => void) => {
    const last = new Map<string, number>();
    return (entries: readonly ListEntry[], step: 1 | -1) => {
      let difference = 0;
      for (const { uuid } of entries) {
        if (last.get(uuid) !== step) difference += step;
        last.set(uuid, step);
      }
      // once for all: an import brings thousands of entries, and every new count is drawn
      if (difference !== 0) setCount(getCount() + difference);
    };
  };
  const count = makeCounter(CollectionService.countEntries, CollectionService.setEntriesCount);
  const countFiltered = makeCounter(CollectionService.countFilteredEntries, CollectionService.setFilteredEntriesCount);

  const model = services.TavrinStore.entries({ listId: list.id });
  const getTree = () => CollectionService.getFilter()?.buildFilterCriteria();
  /** Grows with each change: an answer to an earlier question is late. */
  let changes = 0;
  const recountSoon = debounce(async (): Promise<void> => {
    const filter = getTree();
    const asked = changes;
    try {
      const { total, filteredTotal } = await model.count({ filter });
      if (hasEnded()) return;
      if (asked !== changes) return void recountSoon();
      CollectionService.setEntriesCount(total);
      // with another filter the view counts itself
      if (isEqual(filter, getTree())) CollectionService.setFilteredEntriesCount(filteredTotal);
    } catch (error) {
      // the number stays until the next change
      console.info(error);
    }
  }, 500);
  onEnd(recountSoon.cancel);

  onEnd(
    model.subscribe(({ added, changed, removed }: EntryChanges) => {
      changes += 1;
      // nobody knows whether an entry that is not loaded was there before, and whether a changed one matched the filter
      if (changed?.length || added?.length || removed?.length) recountSoon();
      for (const [entries, step] of [
        [(added ?? []).filter(isNew), 1],
        [removed ?? [], -1],
      ] as const) {
        if (entries.length === 0) continue;
        count(entries, step);
        countFiltered(getMatchingEntries(entries, list.id, services), step);
      }
    }),
  );
}

/** So much has changed that the view has to load again: at once when it was the user himself, else when he wants to. */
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

  onEnd(
    TavrinStore.entries({ listId }).onReloadNeeded(async (user) => {
      const isOwnChange = Boolean(user) && user?.id === $injector.get('AuthenticationService').currentUser?.id;
      try {
        if (await TavrinStore.isListAvailableOffline({ listId })) {
          await (isOwnChange ? synchronizeWithToast() : TavrinStore.triggerListSynchronization({ listId }));
        }
      } catch {
        // what is shown stays as it is; the next change asks again
        return;
      }
      if (isOwnChange) reload();
      else offerToReload(user);
    }),
  );
}
