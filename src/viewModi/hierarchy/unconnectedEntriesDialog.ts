import { debounce } from 'lodash-es';
import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import type { List, ListEntry } from '../../shared/records';
import type { EntryScroller } from './entryScroller';
import type { TreeEntries } from './treeEntries';

const SEARCH_DELAY_MS = 500;

/** All of it belongs to the view, so that rows and search text are still there when the dialog opens again. */
interface Options {
  list: List;
  query$: ObservableValue<string | null>;
  mayCreate$: ReadOnlyObservableValue<boolean>;
  mayUpdate$: ReadOnlyObservableValue<boolean>;
  entries: TreeEntries;
  scroller: EntryScroller;
  createListEntryPrototype(parameters: { text: string }): Partial<ListEntry>;
}

/** The entries outside the tree, to be searched and dragged into it. */
export function makeUnconnectedEntriesDialog($injector: Injector, options: Options) {
  const { list, query$, mayCreate$, mayUpdate$, entries, scroller, createListEntryPrototype } = options;
  return $injector.get('TavrinUiDialogService').createDialog({
    templateUrl: '/lazy-modules/tavrin.viewModi.hierarchy/hierarchy-view-unconnected-entries-dialog',
    dialogClassNames: ['tavrin-ui-dialog--full-height', 'tavrin-hierarchy-view-unconnected-entries'],
    isForm: false,
    controller: inject(['$element', '$scope', '$translate', 'appConfig'], ($element, $scope, $translate, appConfig) => {
      const { state$, rows$, reload } = entries;
      const entryWords = { ...appConfig.getInContext('getEntryInterpolateParamsForList')?.(list) };
      const search = debounce(() => void reload(), SEARCH_DELAY_MS);
      // Once the dialog's elements are in the page.
      const timer = setTimeout(() => {
        onScopeEnd($scope, scroller.mount($element.find('.tavrin-hierarchy-view-unconnected-entries__scroller')));
      });
      onScopeEnd($scope, query$.onChange(search), search.flush, () => clearTimeout(timer));
      if (state$.getValue() !== 'loaded') void reload();

      expose($scope, {
        list,
        query$,
        // the page's round button opens the form of a list whose entries come through one
        mayCreate$: computed(
          $scope,
          [mayCreate$],
          (mayCreate) => mayCreate && !$injector.get('EntryService').useDialogForCreationOfEntriesInList({ list }),
        ),
        mayUpdate$,
        state$,
        reload,
        createListEntryPrototype,
        emptyText$: computed($scope, [state$, rows$, query$], (state, { length }, query) =>
          state === 'loaded' && length === 0 ? $translate.instant(query ? 'GLOBAL_SEARCH.NO_RESULTS' : 'NO_ENTRIES', entryWords) : null,
        ),
      });
    }),
  });
}
