/*
 * Connects the settings dialog of a view with the saved filters of its list. The filter id in the
 * view's settings is matched with the filters from CollectionService to give the name to display,
 * and a choice in the selection dialog is written back to the view.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { computed } from '../../../binding/screen';
import type { Injector } from '../../../framework/injectables';
import type { ViewModel } from '../../../workspaces/contracts';
import type { ListFilter } from '../../contracts';

/**
 * A filter that cannot be found is represented by an id and a substitute name alone, so no other
 * property may be used.
 */
type NamedFilter = Pick<ListFilter, 'id' | 'name'>;

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  view: ViewModel;
  view$: ReadOnlyObservableValue<Pick<ViewModel, 'settings'>>;
}

/** The saved filter with which a list view opens, for the view's settings dialog. */
export function followAttachedFilter({ $injector, scope, view, view$ }: Options) {
  const CollectionService = $injector.get('CollectionService');
  const savedFilters$ = scope.setupObservableValue<ListFilter[]>((observable) => {
    const show = () => observable.setValue(CollectionService.getSavedFilters().filter(({ listId }) => listId === view.listId));
    show();
    return CollectionService.onSavedFiltersChanged(show);
  });

  const attachedFilter$ = computed(scope, [view$, savedFilters$], ({ settings: { filterId } }, filters): NamedFilter | null => {
    if (filterId === null || filterId === undefined) return null;
    return (
      filters.find(({ id }) => id === filterId) ?? {
        id: filterId,
        name: $injector.get('$translate').instant('CHOOSE_VIEW_DROPDOWN.VIEW_OPTIONS.FILTER_NOT_FOUND'),
      }
    );
  });
  // May be undefined for an unknown type. The filter row is then still shown, since only an
  // explicit showFilter of false hides it.
  const viewMode = $injector
    .get('getTranslatedListViewModes')()
    .find(({ type }) => type === view.type);

  return {
    attachedFilter$,
    showAttachedFilter$: computed(scope, [attachedFilter$], (filter) => filter !== null && viewMode?.showFilter !== false),

    getAttachFilterDialog: () =>
      $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog')({
        key: 'id',
        displayKey: 'name',
        titleTranslateId: 'CHOOSE_VIEW_DROPDOWN.VIEW_OPTIONS.ATTACHED_FILTER',
        // The selection dialog offers "none" only if there are options, and a deleted filter must be removable.
        options: savedFilters$.getValue().length > 0 ? savedFilters$.getValue() : [attachedFilter$.getValue()],
        initialOption: attachedFilter$.getValue(),
        nullable: true,
      }),

    /** Removing the filter does not change the current filter of the page. */
    attachFilterToView(chosen: NamedFilter | null) {
      // Missing and null both mean no filter. Treating them alike avoids a change to the view if
      // the user confirms none where none was set.
      const filterId = chosen?.id ?? null;
      if (filterId === (view.getSettings().filterId ?? null)) return;
      view.extendSettings({ filterId });
      // Looks the filter up again because the chosen object may be the substitute for a missing
      // one, which has no conditions to apply to the page.
      const saved = savedFilters$.getValue().find(({ id }) => id === filterId);
      if (saved) CollectionService.setFilter(saved);
    },
  };
}
