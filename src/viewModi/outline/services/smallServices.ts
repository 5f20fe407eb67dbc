/*
 * Registers small services that the screens of the outline module share through injection. The
 * search text and the previous entry are kept here as observables, so that the code that sets them
 * and the code that reads them need no link to each other.
 */
import { ObservableValue } from '../../../binding/observableValue';
import { computed, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { ListEntry, Uuid } from '../../../shared/records';
import { toEntryValues } from '../../../shared/utils/entries/entryValue';

lazyModule('tavrin.viewModi.outline')
  .factory(
    'QuillorySearchService',
    inject(['$rootScope', 'QuilloryCurrentNotebookService'], ($rootScope, notebook) => {
      const queryString$ = ObservableValue('');
      notebook.whileOpen((scope) => onScopeEnd(scope, () => queryString$.setValue('')));
      // The filter drops the empty strings that split yields for an empty query or outer spaces: '
      // red  fox ' gives red and fox, and '' gives no terms.
      const termsToHighlight$ = computed($rootScope.$new(), [queryString$], (query) => (query ?? '').split(/\s+/).filter(Boolean));
      return { queryString$, termsToHighlight$ };
    }),
  )
  .factory(
    'QuilloryPageExpirationService',
    inject(['OutlineService', 'QuilloryEntriesService', 'TavrinStore'], ({ dispatch }, entries, TavrinStore) => ({
      async verifyContentOfListEntries({ listEntryUuids }: { listEntryUuids: readonly Uuid[] }) {
        const element = entries.contentVerifiedAtElement$.getValue();
        if (!element) return;
        const values = toEntryValues(element, { date: new Date().toISOString(), hasTime: true });
        const actions = entries.findAll(listEntryUuids).map(({ listId, uuid }) => TavrinStore.entry({ listId, uuid }).update(values));
        // The shared transaction id groups the updates, and the first dispatch that fails rejects
        // the whole call.
        await TavrinStore.runInTransaction(({ transactionId }) => Promise.all(actions.map((action) => dispatch(action, transactionId))));
      },
    })),
  )
  .factory(
    'QuilloryExportService',
    // The web view of the phone app does not support printing.
    inject(['globals'], ({ isMobileApp }) => ({ isExportSupported: () => !isMobileApp })),
  )
  .factory(
    'QuilloryMobileNavigationService',
    inject([], () => ({ previousEntry$: ObservableValue<ListEntry | null>(null) })),
  );
