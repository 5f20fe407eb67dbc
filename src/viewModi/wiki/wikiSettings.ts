import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement, OrderTerm } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import type { ViewModel } from '../../workspaces/contracts';
import type { WikiViewSettings } from './contracts';

export const DEFAULT_WIDTH = '800px';
/** Ordered by preference for views without a setting. */
export const GROUPING_CATEGORIES = ['Subentries', 'Categories', 'Persons'];
const MIN_WIDTH = 500;

interface Bindings {
  view: ViewModel;
  settings$: Observable<WikiViewSettings>;
  list$: Observable<List>;
  listElements$: Observable<ListElement[]>;
  groupByElement$: Observable<ListElement | undefined>;
  textElement$: Observable<ListElement | undefined>;
  availableWidth$: Observable<number>;
}

/** Shows the settings of the wiki in the view settings dialog. */
lazyModule('tavrin.viewModi.wiki').component('tavrinWikiViewSettings', {
  templateUrl: '/lazy-modules/tavrin.viewModi.wiki/wiki-view-settings',
  controller: inject(
    [
      '$attrs',
      '$scope',
      '$translate',
      'CollectionService',
      'SelectOrCreateElementDialog',
      'TavrinStore',
      'tavgularComponentBindings',
      'tavrinIsOnMobilePhone',
      'tavrinLazyLoad',
    ],
    (
      $attrs,
      $scope,
      $translate,
      CollectionService,
      SelectOrCreateElementDialog,
      TavrinStore,
      tavgularComponentBindings,
      isOnPhone,
      tavrinLazyLoad,
    ) => {
      const { view, settings$, list$, listElements$, groupByElement$, textElement$, availableWidth$ } = tavgularComponentBindings<Bindings>(
        $scope,
        $attrs,
        { view: '*', settings$: '<', list$: '<', listElements$: '<', groupByElement$: '<', textElement$: '<', availableWidth$: '<' },
      );
      const categories = Object.values(TavrinStore.getEcMap());
      const categoryNameOf = (element: ListElement) => getElementCategoryName(element, TavrinStore.getEcMap());
      const selectDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');
      const text = (id: string) => $translate.instant(`WIKI_VIEW.VIEW_SETTINGS.${id}`);
      const getDirectionName = (direction: string) => $translate.instant(`TABLE_VIEW.SORT_DIRECTIONS.${direction.toUpperCase()}`);

      function save(changes: WikiViewSettings) {
        view.extendSettings<WikiViewSettings>(changes);
        return view.save();
      }

      const maxWidth$ = computed($scope, [availableWidth$], (width) => Math.max(MIN_WIDTH + 1, Math.floor(width)));
      const storedWidth$ = computed($scope, [settings$, maxWidth$], ({ mainContentWidth = DEFAULT_WIDTH }, maxWidth) =>
        mainContentWidth === '100%' ? maxWidth : Math.min(maxWidth, Number.parseFloat(mainContentWidth)),
      );
      const selectedWidth$ = ObservableValue.withOptions(storedWidth$.getValue(), { distinctUntilChanged: true });
      onScopeEnd(
        $scope,
        storedWidth$.onChange((width) => selectedWidth$.setValue(width)),
        // The dialog saves the view when it closes.
        selectedWidth$.onChange((width) => {
          if (width !== storedWidth$.getValue())
            view.extendSettings<WikiViewSettings>({ mainContentWidth: width === maxWidth$.getValue() ? '100%' : `${width}px` });
        }),
      );

      const orderByElement$ = computed($scope, [settings$, listElements$], ({ orderBy }, elements) => {
        const elementId = orderBy?.find((term) => term.elementId)?.elementId;
        return elements.find(({ id }) => id === elementId) ?? null;
      });
      const direction$ = computed($scope, [settings$], ({ orderBy }) => (orderBy?.[0]?.direction === 'desc' ? 'desc' : 'asc'));
      const showNavigation$ = computed($scope, [settings$], ({ showNavigation }) => showNavigation ?? true);

      expose($scope, {
        isOnPhone,
        groupByElement$,
        textElement$,
        orderByElement$,
        direction$,
        showNavigation$,
        selectedWidth$,
        maxWidth$,
        minWidth: MIN_WIDTH,
        getDirectionName,

        toggleShowNavigation: () => save({ showNavigation: !showNavigation$.getValue() }),
        selectTextElement: (element: ListElement | null) => save({ textElementShortId: element?.shortId }),
        selectGroupByElement: ({ shortId }: ListElement) => save({ groupByElementShortId: shortId }),
        onSortOptionSelected(element: ListElement | null) {
          const first = element ? { elementId: element.id } : { column: 'sortOrder' };
          return save({ orderBy: [first, { column: 'uuid' }].map((term): OrderTerm => ({ ...term, direction: 'asc' })) });
        },
        onSortDirectionSelected(direction: 'asc' | 'desc') {
          const elementId = orderByElement$.getValue()?.id;
          return save({
            orderBy: settings$.getValue().orderBy?.map((term) => (term.elementId === elementId ? { elementId, direction } : term)),
          });
        },

        getTextElementDialog: () =>
          SelectOrCreateElementDialog({
            list: list$.getValue(),
            elements: listElements$.getValue().filter(({ isPrimary }) => !isPrimary),
            validElementcategories: categories.filter(({ name }) => name === 'Textfield'),
            selectedElementUUID: textElement$.getValue()?.uuid,
            dialogTitle: text('TEXT_ELEMENT'),
          }),
        getGroupByDialog() {
          const elements = listElements$.getValue();
          const groupable = elements.filter((element) => GROUPING_CATEGORIES.includes(categoryNameOf(element)));
          return selectDialog({
            title: text('GROUP_BY'),
            options: [...groupable, ...elements.filter(({ isPrimary }) => isPrimary)],
            initialOption: groupByElement$.getValue(),
            key: 'uuid',
            displayKey: 'name',
            getSubTitleForOption: (element) => (element as ListElement).description,
            getIconClassNamesForOption: (element) => CollectionService.getIconClassNamesForListElement(element as ListElement),
            submitOnSelect: true,
          });
        },
        getOrderDialog: () =>
          SelectOrCreateElementDialog({
            list: list$.getValue(),
            elements: listElements$.getValue(),
            validElementcategories: categories,
            selectedElementUUID: orderByElement$.getValue()?.uuid,
            dialogTitle: text('ORDER'),
            showCreateElementOption: false,
            nullable: true,
            nullableTranslateId: 'KANBAN_VIEW.VIEW_SETTINGS.MANUAL_ORDER',
          }),
        getDirectionDialog: () =>
          selectDialog({
            titleTranslateId: 'KANBAN_VIEW.VIEW_SETTINGS.DIRECTION',
            options: ['asc', 'desc'],
            initialOption: direction$.getValue(),
            getKeyForOption: String,
            getTitleForOption: (direction) => getDirectionName(String(direction)),
            submitOnSelect: true,
          }),
        getVisibleElementsDialog() {
          const isOffered = (element: ListElement) =>
            !element.isPrimary && element.id !== textElement$.getValue()?.id && categoryNameOf(element) !== 'Subentries';
          return tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'SwitchVisibleElementsDialog',
          )({
            view,
            elements: listElements$.getValue().filter(isOffered),
            title: text('VISIBLE_ELEMENTS'),
          });
        },
      });
    },
  ),
});
