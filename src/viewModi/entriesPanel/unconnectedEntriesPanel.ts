import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import type { ListEntriesDndConfig, ScrollableBadgesChildConfig } from '../../entries/contracts';
import { type Injector, inject } from '../../framework/injectables';
import type { List, ListEntry } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { CardList } from './cardList';

export interface PanelContext {
  scope: angular.IScope;
  element: JQLite;
  close(): void;
}

interface Panel {
  query$: Observable<string | null>;
  /** The panel shows the states "loading", "loaded" and "failed". */
  state$: ReadOnlyObservableValue<string>;
  /** The number of entries that match the search. */
  count$: ReadOnlyObservableValue<number>;
  reload(): unknown;
  /** Returns whether a search or filter hides entries. By default this is so while the search field has text. */
  isFiltered?(): boolean;
  /** The search field's label. */
  searchLabel$?: ReadOnlyObservableValue<string>;
  /** Tells the user how to connect an entry. */
  hint$?: ReadOnlyObservableValue<string | null>;
  /** For users who may add entries here. */
  creation?: { mayCreate$: ReadOnlyObservableValue<boolean>; makePrototype(parameters: { text: string }): Partial<ListEntry> };
  dragAndDrop?: ListEntriesDndConfig;
  /** The column of cards. Without it the view draws its own rows into `.tavrin-entries-panel__rows`. */
  column?: { cards: CardList['cards']; childConfig: ScrollableBadgesChildConfig };
}

interface Options {
  $injector: Injector;
  list: List;
  dialogClass: string;
  windowClass?: string;
  /** Focuses the search field when the panel opens. */
  focusesSearch?: boolean;
  makePanel(context: PanelContext): Panel;
}

/** Makes the panel with the entries that a tree, map or timeline does not show. Users can search them and drag them into the view. */
export const makeUnconnectedEntriesPanel = ({
  $injector,
  list,
  dialogClass,
  windowClass,
  focusesSearch = false,
  makePanel,
}: Options): DialogHandle =>
  $injector.get('TavrinUiDialogService').createDialog({
    listId: list.id,
    templateUrl: '/templates/viewModi/unconnected-entries-panel',
    dialogClassNames: ['tavrin-ui-dialog--full-height', dialogClass],
    windowClassNames: windowClass ? [windowClass] : [],
    isForm: false,
    controller: inject(['$dialog', '$element', '$scope', '$translate'], ($dialog, $element, $scope, $translate) => {
      const panel = makePanel({ scope: $scope, element: $element, close: () => $dialog.submit() });
      const { query$, state$, count$, reload, column, creation, isFiltered = () => Boolean(query$.getValue()) } = panel;
      const entryWords = $injector.get('SharedAppLogic').getEntryInterpolateParamsForList(list);

      expose($scope, {
        list,
        query$,
        state$,
        count$,
        reload,
        focusesSearch,
        searchLabel$: panel.searchLabel$ ?? ObservableValue($translate.instant('HIERARCHY_VIEW.FIND')),
        // if a list takes its entries through a form, the round button of the page opens that form
        mayCreate$: computed(
          $scope,
          [creation?.mayCreate$ ?? ObservableValue(false)],
          (mayCreate) => mayCreate && !$injector.get('EntryService').useDialogForCreationOfEntriesInList({ list }),
        ),
        createListEntryPrototype: creation?.makePrototype,
        emptyText$: computed($scope, [state$, count$], (state, count) =>
          state === 'loaded' && count === 0
            ? $translate.instant(isFiltered() ? 'GLOBAL_SEARCH.NO_RESULTS' : 'NO_ENTRIES', entryWords)
            : null,
        ),
        hint$: panel.hint$ ?? ObservableValue(null),
        dragAndDrop: panel.dragAndDrop ?? null,
        cards: column?.cards,
        childConfig: column?.childConfig,
      });
    }),
  });
