/*
 * Lets the user name a new filter, choose whether it is public, and save it. The dialog edits the
 * filter object itself through two observables, so what is submitted is that same object. Closing
 * without submitting rejects the dialog's promise.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListFilter } from '../contracts';

/** Returns observables for the properties of a filter. User input is written to the filter immediately. */
export function observeFilter($scope: angular.IScope, filter: ListFilter) {
  // Both observables start from the filter's present values. The link goes one way: later changes
  // made directly to the filter do not reach them.
  const name$ = ObservableValue(filter.name);
  const isPublic$ = ObservableValue(filter.isPublic);
  const ends = [
    name$.onChange((name) => {
      filter.name = name;
    }),
    isPublic$.onChange((isPublic) => {
      filter.isPublic = isPublic;
    }),
  ];
  // Without this, the handlers would go on writing to the filter after the scope has ended.
  onScopeEnd($scope, () => {
    for (const end of ends) end();
  });
  return { name$, isPublic$ };
}

/** Asks for the name and visibility of a new filter. */
lazyModule('tavrin.dialogs').factory(
  'SaveFilterDialog',
  inject(
    ['$translate', 'FilterDialogService', 'TavrinUiDialogService'],
    ($translate, FilterDialogService, TavrinUiDialogService) =>
      ({ list, filter = FilterDialogService.createDefaultFilter() as ListFilter }) =>
        TavrinUiDialogService.createDialog<ListFilter>({
          listId: list.id,
          title: $translate.instant('FILTERS.FILTERS_POPUP.TITLE'),
          templateUrl: '/lazy-modules/tavrin.dialogs/save-filter-dialog',
          dialogClassNames: ['tavrin-ui-dialog--medium'],
          isForm: true,
          submitOnEnter: true,
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const { name$, isPublic$ } = observeFilter($scope, filter);
            expose($scope, { list, name$, isPublic$, togglePublic: () => isPublic$.setValue(!isPublic$.getValue()) });

            // The promise resolves with the result of createFilter, not with the filter that was
            // edited, and only once saving has finished.
            $dialog.setCloseHandler(async ({ isSubmit, resolve, reject }) => {
              // if the filter cannot be saved, the dialog stays open
              if (isSubmit) resolve(await FilterDialogService.createFilter(filter));
              else reject();
            });
          }),
        }),
  ),
);
