import { debounce } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { List, ListEntry } from '../../shared/records';
import { makeUnconnectedEntriesPanel } from '../entriesPanel/unconnectedEntriesPanel';
import type { EntryScroller } from './entryScroller';
import type { TreeEntries } from './treeEntries';

const SEARCH_DELAY_MS = 500;

/** The view owns all of this, so that rows and search text are kept when the dialog is reopened. */
interface Options {
  list: List;
  query$: Observable<string | null>;
  mayCreate$: ReadOnlyObservableValue<boolean>;
  mayUpdate$: ReadOnlyObservableValue<boolean>;
  entries: TreeEntries;
  scroller: EntryScroller;
  createListEntryPrototype(parameters: { text: string }): Partial<ListEntry>;
}

/** Shows the entries outside the tree. The user can search them and drag them into it. */
export const makeUnconnectedEntriesDialog = ($injector: Injector, { list, query$, entries, scroller, ...options }: Options) =>
  makeUnconnectedEntriesPanel({
    $injector,
    list,
    dialogClass: 'tavrin-hierarchy-view-unconnected-entries',
    makePanel({ scope, element }) {
      const { state$, rows$, reload } = entries;
      const search = debounce(() => void reload(), SEARCH_DELAY_MS);
      // Wait until the dialog's elements are in the page.
      const timer = setTimeout(() => {
        onScopeEnd(scope, scroller.mount(element.find('.tavrin-entries-panel__rows')));
      });
      onScopeEnd(scope, query$.onChange(search), search.flush, () => clearTimeout(timer));
      if (state$.getValue() !== 'loaded') void reload();
      // no hint on phones, where the panel covers the tree and a button connects the entry
      const hint = $injector.get('tavrinIsOnMobilePhone') ? null : $injector.get('$translate').instant('HIERARCHY_VIEW.DRAG_HINT');

      return {
        query$,
        state$,
        count$: computed(scope, [rows$], ({ length }) => length),
        reload,
        creation: { mayCreate$: options.mayCreate$, makePrototype: options.createListEntryPrototype },
        hint$: computed(scope, [options.mayUpdate$], (mayUpdate) => (mayUpdate ? hint : null)),
      };
    },
  });
