/*
 * Builds the dialog that adds a view to a list. The user picks one of the supported view types; on
 * submit the view is created in the store under its default name, the app navigates to it, and the
 * dialog resolves with it. Cancelling rejects instead.
 */
import { v4 as createUuid } from 'uuid';
import { followRightInAll } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { CODES, type View } from '../../shared/records';
import { goToView } from './openView';

lazyModule('tavrin.dialogs').factory(
  'CreateListViewDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) =>
      ({ list }) =>
        TavrinUiDialogService.createDialog<View>({
          listId: list.id,
          title: $translate.instant('CHOOSE_VIEW_DROPDOWN.VIEW_OPTIONS.NEW_VIEW'),
          templateUrl: '/templates/viewModi/tavrin-create-list-view-dialog',
          isForm: true,
          dialogClassNames: ['tavrin-ui-dialog--large'],
          controller: inject(
            ['$dialog', '$scope', 'CollectionService', 'TavrinStore', 'TavrinUrlService', 'getTranslatedListViewModes'],
            ($dialog, $scope, CollectionService, TavrinStore, TavrinUrlService, getTranslatedListViewModes) => {
              // Only an explicit false removes a type; one without the isSupported property stays.
              const options = getTranslatedListViewModes().filter(({ isSupported }) => isSupported !== false);
              const selectedOption$ = ObservableValue(options[0]);
              const mayMakeForms$ = followRightInAll($scope, TavrinStore, list, 'createListViews');
              // Forms are offered only with the right followed above. The list is computed from
              // that observable, so it adapts if the right changes while the dialog is open.
              expose($scope, {
                options$: computed($scope, [mayMakeForms$], (may) => options.filter(({ type }) => may || type !== CODES.viewTypes.FORM)),
                selectedOption$,
              });

              $dialog.setCloseHandler(async ({ isSubmit, resolve, reject }) => {
                // Every way of closing other than a submit ends here, before anything is created.
                if (!isSubmit) {
                  reject();
                  return;
                }
                const { type, defaultName: name } = selectedOption$.getValue();
                const model = TavrinStore.listView({ listId: list.id, uuid: createUuid() });
                // on failure the dialog stays open
                const view = await TavrinStore.dispatch<View>(model.create({ type, name }));
                // Navigation needs the view that is still current, because its type helps decide
                // whether an open entry stays open. The dialog resolves without waiting for the
                // navigation to finish.
                void goToView(TavrinUrlService, CollectionService.getView(), view);
                resolve(view);
              });
            },
          ),
        }),
  ),
);
