/*
 * Asks for the name of a field's copy and whether the entries' values are copied too. The caller
 * passes the field and gets a dialog that resolves with both answers; the copying itself is left
 * to the caller. Name and choice are kept per opened dialog and read when it closes.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';

/** Types of fields whose values are created by the server, so they cannot be copied. */
const categoriesWithoutCopies = new Set<string | undefined>(['Formula', 'Files']);

lazyModule('tavrin.dialogs').factory(
  'CopyElementDialog',
  inject(['$translate', 'TavrinStore', 'TavrinUiDialogService'], ($translate, TavrinStore, TavrinUiDialogService) => ({ listElement }) => {
    // Determined once per dialog from the category of the field, as it cannot change while the
    // dialog is open.
    const canCopyValues = !categoriesWithoutCopies.has(getElementCategoryName(listElement, TavrinStore.getEcMap()));

    return TavrinUiDialogService.createDialog({
      listId: listElement.listId,
      about: { listId: listElement.listId, permission: 'createListElements' },
      title: $translate.instant('COPY_ELEMENT_DIALOG.DUPLICATE_ELEMENT', { elementName: listElement.name }),
      templateUrl: '/templates/entries/tavrin-copy-element-dialog',
      dialogClassNames: ['tavrin-ui-dialog--small'],
      isForm: true,
      controllerAs: 'copyElementController',
      controller: inject(['$scope', '$dialog'], function (this: { duplicateElement(): void }, $scope, $dialog) {
        const name$ = ObservableValue(listElement.name);
        const copyEntryValues$ = ObservableValue(false);
        expose($scope, {
          name$,
          copyEntryValues$,
          canCopyValues,
          // For a field whose values cannot be copied this does nothing, so `copyEntryValues$`
          // keeps its false and the result is right however the toggle is triggered.
          toggleCopyEntryValues: () => canCopyValues && copyEntryValues$.setValue(!copyEntryValues$.getValue()),
        });
        // Only asks the dialog to close; the name is checked in the close handler, which other
        // ways to submit pass through as well.
        this.duplicateElement = () => $dialog.submit();
        // Closing without submitting rejects with the reason. A submit with the name "  Cost "
        // resolves with "Cost", while one with only spaces settles nothing, so the dialog goes on
        // waiting for a name.
        $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) => {
          if (!isSubmit) reject(reasonToClose);
          // a field needs a name
          else if (name$.getValue().trim())
            resolve({ newElementParams: { name: name$.getValue().trim() }, copyEntryValues: copyEntryValues$.getValue() });
        });
      }),
    });
  }),
);
