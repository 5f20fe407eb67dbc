import { partition } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListElement } from '../../shared/records';

/** Selects the columns of a view. The grid updates with each click, and the view is saved however the dialog closes. */
lazyModule('tavrin.dialogs').factory(
  'SwitchVisibleElementsDialog',
  inject(
    ['$translate', 'CollectionService', 'TavrinStore', 'TavrinUiDialogService', 'ViewModel'],
    ($translate, CollectionService, TavrinStore, TavrinUiDialogService, ViewModel) =>
      ({ elements, view: given, title = $translate.instant('TABLE_VIEW.VIEW_SETTINGS.VISIBLE_COLUMNS_LABEL') }) => {
        if (!(given instanceof ViewModel)) console.warn('SwitchVisibleElementsDialog expects a ViewModel.');
        const view = given instanceof ViewModel ? given : new ViewModel(given);

        return TavrinUiDialogService.createDialog({
          listId: view.listId ?? undefined,
          title,
          templateUrl: '/lazy-modules/tavrin.dialogs/switch-visible-table-elements-dialog',
          isForm: false,
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const categories = TavrinStore.getEcMap();
            const isVisible = (element: ListElement) => view.getElementConfig(element).isHidden !== true;
            const options = elements
              .filter(({ elementcategory }) => elementcategory in categories)
              .map((element) => ({
                element,
                icon: CollectionService.getIconClassNamesForListElement(element),
                isElementVisible$: ObservableValue.withOptions(isVisible(element), { distinctUntilChanged: true }),
              }));
            onScopeEnd(
              $scope,
              view.onChange(() => {
                for (const { element, isElementVisible$ } of options) isElementVisible$.setValue(isVisible(element));
              }),
            );

            expose($scope, {
              sections: partition(options, ({ element }) => !categories[element.elementcategory].isStatic).filter(({ length }) => length),
              toggleElementVisibility: (element: ListElement) => view.setElementConfig(element, { isHidden: isVisible(element) }),
            });
            $dialog.setCloseHandler(({ reasonToClose, resolve }) =>
              reasonToClose === $dialog.reasonsToClose.listLost ? resolve() : view.save().finally(resolve),
            );
          }),
        });
      },
  ),
);
