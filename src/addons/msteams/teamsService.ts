import { once } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { describedError, describeError } from '../../shared/utils/errorOf';
import type { BotLogoutResult, MSTeamsService } from '../contracts';
import { loadTeamsSdk, type TeamsSdk } from './teamsSdk';

lazyModule('tavrin.integrations.msteams').factory(
  'MSTeamsService',
  inject(
    ['$q', '$translate', 'AuthenticationService', 'TavrinStore', 'TavrinUrlService'],
    ($q, $translate, AuthenticationService, TavrinStore, TavrinUrlService): MSTeamsService => {
      const loadMSTeamsSDK = once(() =>
        $q.when(loadTeamsSdk()).catch((error) => {
          console.error('Initializing msteams sdk failed:', error);
          return $q.reject(error);
        }),
      );
      const withSdk = <Result>(use: (sdk: TeamsSdk) => Result | PromiseLike<Result>) =>
        loadMSTeamsSDK().then((sdk) => $q.when(use(sdk))) as angular.IPromise<Result>;

      async function logOut(): Promise<BotLogoutResult> {
        if (!AuthenticationService.currentUser) return { logout: true, noClientLoginDetected: true };
        await AuthenticationService.logout({ iframesource: 'msteams' });
        // Signing out keeps the current user, since the page normally reloads. This page does not.
        if (await AuthenticationService.updateCurrentUser()) throw new Error('Logout failed.');
        return { logout: true };
      }

      return {
        loadMSTeamsSDK,
        getContext: () => withSdk(({ app }) => app.getContext()),
        getSettings: () => withSdk(({ pages }) => pages.getConfig()),
        updateReadyState: (isReady) => withSdk(({ pages }) => pages.config.setValidityState(isReady)),
        getListTabContentUrl: ({ listShortId }) =>
          TavrinUrlService.getAbsolutePathOfState('msteams.tab.list', { listShortId, iframesource: 'msteams' }),

        authenticateUser: () =>
          withSdk(async ({ authentication }) => {
            AuthenticationService.startActiveUserAuth();
            const url = TavrinUrlService.getAbsolutePathOfState('login', { nextState: 'msteams.authenticated' });
            const token = (await authentication.authenticate({ url }))?.token;
            if (!token) throw describedError($translate.instant('INTEGRATIONS.MSTEAMS.ERRORS.EMPTY_TOKEN'));
            await AuthenticationService.loginWithToken(token);
          }),

        notifyAuthentication: (error, callbackUrl) =>
          withSdk(async ({ app, authentication }) => {
            if (error) return authentication.notifyFailure(error, callbackUrl);
            const userObjectId = (await app.getContext()).user?.id;
            const token = TavrinStore.accessToken().get();
            if (!token) return authentication.notifyFailure('Invalid tavrin access token.', callbackUrl);
            if (!userObjectId) return authentication.notifyFailure('Invalid Azure AD object id of the current user.', callbackUrl);
            return authentication.notifySuccess({ token, userObjectId }, callbackUrl);
          }),

        registerSettingsProvider: (provider) =>
          withSdk(({ pages: { config } }) =>
            config.registerOnSaveHandler(async (event) => {
              try {
                await config.setConfig(await provider());
                event.notifySuccess();
              } catch (error) {
                console.error('Failed to save msteams config:', error);
                // Teams shows the reason to the user
                event.notifyFailure(describedError(describeError(error) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION')));
              }
            }),
          ),

        logoutBotUser: () =>
          withSdk(async ({ authentication }) => {
            try {
              const result = await logOut();
              await authentication.notifySuccess(result);
              return result;
            } catch (error) {
              const message = describeError(error) ?? $translate.instant('INTEGRATIONS.MSTEAMS.ERRORS.LOGOUT_DID_NOT_WORK');
              authentication.notifyFailure(message);
              throw describedError(message);
            }
          }),
      };
    },
  ),
);
