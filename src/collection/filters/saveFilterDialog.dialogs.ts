import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListFilter } from '../contracts';

/** Fields of a filter object as observables for inputs: what is entered is in the filter at once. */
export function observeFilter($scope: angular.IScope, filter: ListFilter, ObservableValue: any) {
  const name$ = ObservableValue(filter.name);
  const isPublic$ = ObservableValue(filter.isPublic);
  const ends = [
    name$.onChange((name: string) => {
      filter.name = name;
    }),
    isPublic$.onChange((isPublic: boolean) => {
      filter.isPublic = isPublic;
    }),
  ];
  onScopeEnd($scope, () => {
    for (const end of ends) end();
  });
  return { name$, isPublic$ };
}

/** Name and visibility of a filter that is about to be saved. */
lazyModule('tavrin.dialogs').factory(
  'SaveFilterDialog',
  inject(
    ['$translate', 'FilterDialogService', 'TavrinUiDialogService'],
    ($translate, FilterDialogService, TavrinUiDialogService) =>
      ({ filter = FilterDialogService.createDefaultFilter() as ListFilter }) =>
        TavrinUiDialogService.createDialog<ListFilter>({
          title: $translate.instant('FILTERS.FILTERS_POPUP.TITLE'),
          templateUrl: '/lazy-modules/tavrin.dialogs/save-filter-dialog',
          dialogClassNames: ['tavrin-ui-dialog--medium'],
          isForm: true,
          submitOnEnter: true,
          controller: inject(['$dialog', '$scope', 'ObservableValue'], ($dialog, $scope, ObservableValue) => {
            const { name$, isPublic$ } = observeFilter($scope, filter, ObservableValue);
            expose($scope, { name$, isPublic$, togglePublic: () => isPublic$.setValue(!isPublic$.getValue()) });

            $dialog.setCloseHandler(async ({ isSubmit, resolve, reject }) => {
              // a filter that cannot be saved leaves the dialog open
              if (isSubmit) resolve(await FilterDialogService.createFilter(filter));
              else reject();
            });
          }),
        }),
  ),
);
