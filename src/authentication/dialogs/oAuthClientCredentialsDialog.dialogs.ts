import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/** Shows the secret of a developer's OAuth client for the only time. */
lazyModule('tavrin.dialogs').factory(
  'OAuthClientCredentialsDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) =>
      ({ clientId, clientSecret }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('OAUTH.CLIENT_CREATE.CREDENTIALS_DIALOG_TITLE'),
          swipeToDismiss: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/oauth-client-credentials-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            expose($scope, { clientId, clientSecret });
            // a lost secret cannot be recovered, so don't let the user close the dialog by accident
            $dialog.setCloseHandler(({ reasonToClose, resolve }) => {
              if (reasonToClose === $dialog.reasonsToClose.submitButtonClicked) resolve();
            });
          }),
        }),
  ),
);
