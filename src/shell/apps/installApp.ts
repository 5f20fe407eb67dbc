/*
 * Installs the edition for the current user, either directly or from a dialog that asks first.
 * Both ways use the same install function, which stores the installation and then synchronizes the
 * user's resources. They differ in how they end: the direct way offers a welcome dialog, the other
 * closes its own dialog with a reason that marks success.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';

const installed = 'APP_INSTALLED';

/**
 * Installs this edition for a signed-in user who has never used it. If it is their first edition, this happens immediately, otherwise
 * only after a confirmation.
 */
export const installApp = inject(
  ['$q', '$window', 'appConfig', 'AuthenticationService', 'globals', 'TavrinStore', 'TavrinUiDialogService'],
  ($q, $window, appConfig, AuthenticationService, { appType }, TavrinStore, TavrinUiDialogService) => {
    async function install() {
      // The synchronization must wait for this command, since it is meant to fetch what the
      // installation has changed. The command stays off the undo stack.
      await TavrinStore.dispatch(TavrinStore.currentUser().installApp({ appType }), { addToUndoStack: false });
      await TavrinStore.syncAllUserResources();
    }

    async function installFirst() {
      await install();
      // Editions without a welcome dialog skip the whole chain. The dialog is not awaited and its
      // errors are dropped, so it can neither delay nor fail the finished installation.
      appConfig
        .getInContext('WelcomeDialog')?.()
        .then((dialog) => dialog.open())
        .catch(() => {});
      return null;
    }

    const ask = () =>
      TavrinUiDialogService.createDialog({
        showHeader: false,
        swipeToDismiss: false,
        templateUrl: '/templates/apps/install-app-dialog',
        controller: inject(
          ['$dialog', '$scope', 'SharedAppLogic', 'TavrinUrlService'],
          ($dialog, $scope, SharedAppLogic, TavrinUrlService) => {
            const isInstalling$ = ObservableValue<boolean>(false);
            // Only the reason submitted after a successful installation resolves the dialog; this
            // handler does nothing for other reasons.
            $dialog.setCloseHandler(({ reasonToClose, resolve }) => {
              if (reasonToClose === installed) resolve();
            });
            expose($scope, {
              icon: TavrinUrlService.getAppIconPath(appType),
              name: SharedAppLogic.getCurrentAppName(),
              description: SharedAppLogic.getCurrentAppDescription(),
              words: { user: AuthenticationService.currentUser?.fullname },
              isInstalling$,
              install() {
                // Ignores further clicks while an installation is running. The flag is reset after
                // a failure too, so the user can try again in the dialog, which then stays open.
                if (isInstalling$.getValue()) return;
                isInstalling$.setValue(true);
                $q.when(install())
                  .then(() => $dialog.submit(installed))
                  .catch((error) => console.error('The edition could not be installed:', error))
                  .finally(() => isInstalling$.setValue(false));
              },
              cancel() {
                $window.location.href = TavrinUrlService.getAbsoluteMarketingPath(TavrinUrlService.marketingPageIds.home);
              },
            });
          },
        ),
      })
        .open()
        .catch(() => $window.close());

    // A user with one app instance is asked, whereas an empty or missing list leads straight to
    // the installation.
    return () => (AuthenticationService.currentUser?.appInstances?.length ? ask() : $q.when(installFirst()));
  },
);
