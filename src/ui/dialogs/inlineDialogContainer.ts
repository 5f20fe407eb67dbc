/*
 * Opens the dialog that a binding supplies inside the component's element and ties it to the
 * scope, whose end cancels the dialog. The dialog may arrive as a promise, so the scope can also
 * end before there is anything to cancel.
 */
import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { DialogHandle } from '../contracts';

interface Bindings {
  getDialog: () => PromiseLike<DialogHandle> | DialogHandle;
  containerKey: string | undefined;
  onToggle: (locals: { isOpen: boolean }) => unknown;
}

/** Shows a dialog as part of the page, or as a sheet on phones. */
module('tavrin.ui').component('tavrinUiInlineDialogContainer', {
  controller: inject(
    ['$attrs', '$element', '$scope', 'TavrinControlsShared', 'tavgularComponentBindings', 'tavrinIsOnMobilePhone'],
    ($attrs, $element, $scope, { reasonsToCloseDialog }, tavgularComponentBindings, tavrinIsOnMobilePhone) => {
      const { getDialog, containerKey, onToggle } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        getDialog: '&dialog',
        containerKey: '*',
        onToggle: '&',
      });
      $element.addClass('tavrin-ui-inline-dialog-container');
      let isRemoved = false;
      onScopeEnd($scope, () => {
        isRemoved = true;
      });

      async function open() {
        const dialog: DialogHandle = await getDialog();
        // The scope may have ended during the wait, and the dialog would then open in an element
        // that is no longer in use.
        if (isRemoved) return;
        onScopeEnd($scope, () => dialog.cancel(reasonsToCloseDialog.inlineContainerDestroyed));
        // A rejection with a reason for closing is an ordinary end and stays silent, while real
        // errors are logged.
        dialog
          .open({
            mode: tavrinIsOnMobilePhone ? 'modal' : 'inline',
            inlineContainer: $element,
            containerKey,
            onToggle: ({ isOpen }) => onToggle({ isOpen }),
          })
          .catch((reason) => {
            if (reason instanceof Error) console.error(reason);
          });
      }
      // Catches a failure of `getDialog` itself, which happens before the inner catch is attached.
      open().catch((error) => console.error(error));
    },
  ),
});
