import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement } from '../../shared/records';
import { isFilterEmpty, isMultiLevelFilter } from '../../shared/utils/filters/filterTrees';
import type { ListFilter } from '../contracts';

type ChosenOption = { element: ListElement };

interface EditorBindings {
  list$: ReadOnlyObservableValue<List>;
  listElements$: ReadOnlyObservableValue<ListElement[]>;
  selectedFilter$: Observable<ListFilter | null>;
  offerToSaveFilter$: ReadOnlyObservableValue<boolean>;
  dialogContainerKey: string;
}

type SavedFiltersBindings = Omit<EditorBindings, 'offerToSaveFilter$'> & { savedFilters$: ReadOnlyObservableValue<ListFilter[]> };

/** Adds a term for the chosen field. Notifies subscribers if the term is active without a value. */
export const addTerm = (filter: ListFilter, { element }: ChosenOption) => {
  if (filter.addTerm(element).active) filter.filterCriteriaChanged();
};

lazyModule('tavrin.dialogs')
  /** Edits the terms of the page's current filter. Saved filters are not changed here. */
  .component('tavrinCreateFilter', {
    templateUrl: '/templates/collections/filters/tavrin-create-filter',
    controller: inject(
      ['$attrs', '$element', '$scope', 'FilterDialogService', 'tavgularComponentBindings', 'tavrinIsOnMobile', 'tavrinLazyLoad'],
      ($attrs, $element, $scope, FilterDialogService, tavgularComponentBindings, tavrinIsOnMobile, tavrinLazyLoad) => {
        const bindings = tavgularComponentBindings<EditorBindings>($scope, $attrs, {
          list$: '<',
          listElements$: '<',
          selectedFilter$: '=',
          offerToSaveFilter$: '$',
          dialogContainerKey: '*',
        });
        const selectedFilter$ = bindings.selectedFilter$;
        const list = bindings.list$.getValue();
        const getElements = () => bindings.listElements$.getValue();

        // notify on every change of the filter, although it stays the same object
        const filter$ = $scope.setupObservableValue<ListFilter>((observable) => {
          let stopFollowing = () => {};
          function edit(filter: ListFilter) {
            stopFollowing();
            observable.setValue(filter);
            stopFollowing = filter.onChange(() => {
              observable.setValue(filter);
              // a new filter is applied from its first change on
              if (selectedFilter$.getValue() !== filter) selectedFilter$.setValue(filter);
            });
          }
          const selected = selectedFilter$.getValue();
          edit(selected?.isStatic ? selected : (FilterDialogService.createDefaultFilter() as ListFilter));
          // the filter was cleared outside the editor, or replaced by that of another view
          const stop = selectedFilter$.onChange((next) => {
            if (next?.isStatic && next !== observable.getValue()) edit(next);
          });
          return [stop, () => stopFollowing()];
        });
        const tree$ = computed($scope, [filter$], (filter) => filter.buildFilterCriteria());

        expose($scope, {
          list,
          getElements,
          /** An array with one item, so that the template is rendered again for another filter. */
          editedFilters$: computed($scope, [filter$], (filter) => [filter]),
          isEmpty$: computed($scope, [tree$], isFilterEmpty),
          isMultiLevel$: computed($scope, [tree$], isMultiLevelFilter),
          offerToSaveFilter$: bindings.offerToSaveFilter$,
          dialogContainerKey: bindings.dialogContainerKey,
          AddFilterTermDialog: () =>
            tavrinLazyLoad.makeDialog('tavrin.controls.filter', 'AddFilterTermDialog')({ elements: getElements() }),
          addTerm: (option: ChosenOption) => addTerm(filter$.getValue(), option),
          SaveFilterDialog: () =>
            tavrinLazyLoad.makeDialog('tavrin.dialogs', 'SaveFilterDialog')({ list, elements: getElements(), filter: filter$.getValue() }),
          selectFilter: selectedFilter$.setValue,
        });

        // Focus the input, since the user may type right after the click. On phones, wait with the keyboard until the dialog's
        // animation has ended.
        const deadline = performance.now() + 500;
        let timer = setTimeout(focusFirstText, tavrinIsOnMobile ? 500 : 0);
        function focusFirstText() {
          const input = $element.find('tavrin-filter-terms').find('input[type=text], input:not([type])')[0];
          input?.focus();
          // the input has not been rendered yet
          if (document.activeElement !== input && performance.now() < deadline) timer = setTimeout(focusFirstText, 20);
        }
        onScopeEnd($scope, () => clearTimeout(timer));
      },
    ),
  })

  /** Lists the saved filters. The selected one can be edited. */
  .component('tavrinSavedFilters', {
    templateUrl: '/templates/collections/filters/tavrin-saved-filters',
    controller: inject(
      ['$attrs', '$scope', 'tavgularComponentBindings', 'tavrinLazyLoad'],
      ($attrs, $scope, tavgularComponentBindings, tavrinLazyLoad) => {
        const { savedFilters$, selectedFilter$, list$, listElements$, dialogContainerKey } =
          tavgularComponentBindings<SavedFiltersBindings>($scope, $attrs, {
            dialogContainerKey: '*',
            selectedFilter$: '=',
            savedFilters$: '<',
            list$: '<',
            listElements$: '<',
          });

        expose($scope, {
          selectedFilter$,
          dialogContainerKey,
          sections$: computed($scope, [savedFilters$], (filters) => {
            const sections = [
              { translateId: 'PRIVATE', filters: filters.filter(({ isPublic }) => isPublic !== true) },
              { translateId: 'PUBLIC', filters: filters.filter(({ isPublic }) => isPublic === true) },
            ].filter((section) => section.filters.length > 0);
            return sections.map((section) => ({ ...section, showHeader: sections.length > 1 }));
          }),
          selectFilter: selectedFilter$.setValue,
          FilterDetailsDialog: (filter: ListFilter) =>
            tavrinLazyLoad.makeDialog(
              'tavrin.dialogs',
              'FilterDetailsDialog',
            )({
              list: list$.getValue(),
              elements: listElements$.getValue(),
              filter,
            }),
        });
      },
    ),
  });
