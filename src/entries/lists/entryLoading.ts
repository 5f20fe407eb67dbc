import { noop } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/scopeEnd';
import type { Injector } from '../../framework/injectables';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { makeRenderedRows } from './renderedRows';
import { type EntryRow, pageSize, planLoading } from './rows';
import type { followSources, Source } from './sources';

const pageSizeOfAll = 5000;
/** Limit for the number of requests when loading all entries. More than that are caused by a fault, not by a long list. */
const maximalPages = 10;

interface Options {
  scope: angular.IScope;
  $injector: Injector;
  sources$: ReadOnlyObservableValue<Source[]>;
  loaded: ReturnType<typeof followSources>;
  findScrollContainer(): JQLite;
  /** Reports the failure to the user. */
  onFailed(): void;
}

/** Loads the entries in pages: from the start when the sources change, and more as the user scrolls. */
export function makeEntryLoading({ scope, $injector, sources$, loaded, findScrollContainer, onFailed }: Options) {
  const follow = (end: () => void) => onScopeEnd(scope, end);
  const initialLoadInProgress$ = ObservableValue(true);
  const entriesAreReloading$ = ObservableValue(true);
  const hasLoadingFailed$ = ObservableValue(false);
  let isDestroyed = false;
  follow(() => {
    isDestroyed = true;
  });

  function fail(error: unknown): never {
    if (!isDestroyed) console.error(error);
    onFailed();
    // this asks the user to sign in again if the session has ended; a failure of the check itself does not matter here
    if ((error as { code?: string })?.code === TavrinErrorCodes.UNAUTHENTICATED.code)
      $injector.get('AuthenticationService').hasSessionEnded().then(noop, noop);
    throw error;
  }
  const loadPage = (limit: number, skip: number) => loaded.reload(limit, skip).catch(fail);
  const loadMoreListEntries = (limit = pageSize) => loaded.loadMore(limit).catch(fail);

  let reloads = 0;
  async function reload() {
    reloads += 1;
    const run = reloads;
    let hasFailed = false;
    if (sources$.getValue().length === 0) loaded.clear();
    else {
      entriesAreReloading$.setValue(true);
      try {
        await loadPage(pageSize, 0);
      } catch {
        hasFailed = true;
      }
      // the entries or their order have changed: load them from the start
      findScrollContainer().scrollTop(0);
    }
    if (run !== reloads || isDestroyed) return;
    inDigest(scope, () => {
      hasLoadingFailed$.setValue(hasFailed);
      entriesAreReloading$.setValue(false);
      initialLoadInProgress$.setValue(false);
    });
  }
  follow(sources$.onChange(reload));

  async function loadAllListEntries(): Promise<void> {
    if (loaded.getSkipped() > 0) await loadPage(pageSize, 0);
    for (let pages = 0; !loaded.isComplete(); pages += 1) {
      if (pages > maximalPages) throw new Error('Too many requests');
      await loadMoreListEntries(pageSizeOfAll);
    }
  }

  let retryVisibleRows: () => unknown = noop;
  interface View extends Pick<ReturnType<typeof makeRenderedRows>, 'scroller' | 'endOf'> {
    rows$: ReadOnlyObservableValue<EntryRow[]>;
    rowCount$: ReadOnlyObservableValue<number>;
  }
  /** Loads pages before the user scrolls to their rows. */
  function loadWhatComesIntoView({ scroller, endOf, rows$, rowCount$ }: View) {
    let isPaging = false;
    async function loadVisibleRows() {
      if (isPaging) return;
      isPaging = true;
      try {
        // Entries without a group have no rows. So load larger pages until some rows come into view, or all entries are loaded.
        let [pagesForView, lastView, lastEnd] = [0, -1, -1];
        while (!entriesAreReloading$.getValue() && !loaded.isComplete() && !isDestroyed) {
          const { total, firstIndex: first, lastIndex: last } = scroller.viewport$.getValue().rows.partiallyVisible;
          const loadedRows = { first: loaded.getSkipped(), last: endOf(rows$.getValue()) - 1 };
          const plan = planLoading({ first, last }, loadedRows, rowCount$.getValue());
          if (total < 1 || !plan) return;
          const end = loaded.getSkipped() + loaded.entries$.getValue().length;
          pagesForView = first === lastView ? pagesForView + 1 : 0;
          if (pagesForView > maximalPages && end === lastEnd) {
            console.error('Loading more entries brings none. Aborting...');
            return;
          }
          [lastView, lastEnd] = [first, end];
          if (plan.skip === undefined) await loadMoreListEntries(Math.min(plan.limit * 2 ** pagesForView, pageSizeOfAll));
          else await loadPage(plan.limit, plan.skip);
        }
      } catch {
        // the failure has been reported to the user
      } finally {
        isPaging = false;
      }
    }
    retryVisibleRows = loadVisibleRows;
    follow(scroller.viewport$.onChange(loadVisibleRows));
    follow(entriesAreReloading$.onChange(loadVisibleRows));
  }

  return {
    initialLoadInProgress$,
    entriesAreReloading$,
    hasLoadingFailed$,
    reload,
    retry: () => (hasLoadingFailed$.getValue() ? reload() : retryVisibleRows()),
    loadPage,
    loadMoreListEntries,
    loadAllListEntries,
    loadWhatComesIntoView,
  };
}
