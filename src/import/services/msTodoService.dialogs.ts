/*
 * Connects the user's Microsoft To Do account and imports from it through the application's own
 * server. A token comes first, from a pop-up on the web or from a browser tab in the mobile app;
 * `getImportData` then exchanges it for the folders to choose from, and one of the two import
 * methods sends the choice. Connection failures are shown here and passed on, whereas import
 * failures are only converted and left for the caller to show.
 */
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { errorOf } from '../../shared/utils/errorOf';
import { getPhoneShell } from '../../shell/contracts/phoneShell';
import type { MSTodoService } from '../contracts';
import { popupSize, requireToken } from './outsideRequests';

const AUTHORIZATION_PATH = '/api/v1/users/me/oauth/mstodo';

lazyModule('tavrin.dialogs').factory(
  'MSTodoService',
  inject(
    [
      '$injector',
      '$q',
      '$translate',
      'globals',
      'ImportLogic',
      'ListModelService',
      'TavrinRest',
      'TavrinStore',
      'TavrinUrlService',
      'utils',
    ],
    ($injector, $q, $translate, globals, logic, ListModelService, TavrinRest, TavrinStore, TavrinUrlService, utils): MSTodoService => {
      /** During development, the provider only accepts "localhost" as the host of the redirect URL. */
      const getAuthorizationUrl = () =>
        location.hostname.endsWith('localhost')
          ? `${location.protocol}//localhost:${location.port}${AUTHORIZATION_PATH}`
          : TavrinUrlService.getAbsolutePath(AUTHORIZATION_PATH);

      function authorizeInPopup() {
        const url = getAuthorizationUrl();
        // The origin comes from the final URL, because on a subdomain of localhost it differs from
        // the origin of the page.
        return utils.openPostMessagePopup({ ...popupSize, url, popupName: 'Microsoft To Do', origin: new URL(url).origin });
      }

      /** Takes over the phone shell's single handler for incoming URLs until the next URL arrives. */
      async function authorizeInBrowserTab() {
        const mobile = $injector.get('TavrinMobileService');
        const shell = getPhoneShell();
        // Kept so that it can be put back, and so that a URL meant for it can still be delivered.
        const previousHandler = shell.handleOpenUrl;
        const redirectUrl = `${mobile.getCustomUrlScheme()}:///integrations/mstodo`;
        const url = await $q<string>((resolve) => {
          // Installed before the tab opens, so that the redirect cannot arrive without a handler.
          // It puts the previous handler back before it resolves, and thus receives a single URL.
          shell.handleOpenUrl = (incoming) => {
            shell.handleOpenUrl = previousHandler;
            resolve(incoming);
          };
          mobile.openBrowserTab(`${getAuthorizationUrl()}?${new URLSearchParams({ redirectUrl })}`);
        });
        // Some other link opened the app. The previous handler gets it, and the sign-in ends with
        // an error instead of waiting on.
        if (!url.startsWith(redirectUrl)) {
          previousHandler?.(url);
          throw new Error('The app was opened with another URL.');
        }
        mobile.closeBrowserTab();
        // For a URL that ends in `?token=a%2Fb&x=1` this gives `a/b`. Without a token it gives an
        // empty string, which `requireToken` rejects.
        return decodeURIComponent(/token=([^&]*)/.exec(url)?.[1] ?? '');
      }

      // Clears the error of an earlier attempt, and rethrows after showing a new one, so that
      // callers still see the rejection and can close their dialog.
      async function reportFailure<Result>(connect: () => PromiseLike<Result>) {
        logic.clearError();
        try {
          return await connect();
        } catch (error) {
          logic.showConnectionError(error, $translate.instant('MS_TODO_IMPORT.CONNECTING_FAILED'));
          throw error;
        }
      }

      const finish = <Created>(request: angular.IPromise<Created>) =>
        request.then(
          (created) => {
            // Not awaited: the import counts as finished even if the refresh of workspaces and
            // lists is slow.
            void TavrinStore.syncWorkspacesWithLists();
            return created;
          },
          (response) => $q.reject(errorOf(response)),
        );

      return {
        getAccessToken: () =>
          reportFailure(async () => requireToken(await (globals.isMobileApp ? authorizeInBrowserTab() : authorizeInPopup()))),
        getImportData: ({ token }) => reportFailure(() => TavrinRest.get('imports/mstodo/data', { token })),
        importFolders: ({ workspaceShortId, ...body }) => finish(ListModelService.importMSTodoFolders(workspaceShortId, body)),
        importGroups: (body) => finish(ListModelService.importMSTodoGroups({ ...body })),
      };
    },
  ),
);
