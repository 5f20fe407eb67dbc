import { noop } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { TavrinControlsShared } from '../../shared/constants';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { CurrentUser, UserSettings } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { getLocalizedUserSettings } from '../../shared/utils/settings';
import { findTimezone, getOwnTimezone } from '../../shared/utils/timezones';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { AuthenticationService } from '../contracts';
import { errorOfState } from '../errors/errorOfState';
import { makeCurrentUserWatcher } from './currentUserWatcher';
import { isRefusal } from './isRefusal';
import { readTokenCookie, writeTokenCookie } from './tokenCookie';

/** Where the token stands for a page that finds no data SDK with one. */
const tokenKey = 'jwt';

const logoutParameters = { iframesource: { type: ['string', 'null'], default: null } } as const;

/** Where the user was when the session ended. */
const returnUrlKey = 'tavrin-url-before-session-end';

module('kelbro.authentication').factory(
  'AuthenticationService',
  inject(
    [
      '$injector',
      '$q',
      '$rootScope',
      '$state',
      '$translate',
      '$window',
      'appConfig',
      'getSelectedLanguage',
      'globals',
      'LocalStorageService',
      'ObservableValue',
      'SessionStorageService',
      'TavrinGlobalEventService',
      'tavrinIsInsideAnIframe',
      'tavrinIsInsideElectron',
      'TavrinStore',
      'TavrinUrlService',
      'utils',
    ],
    (
      $injector,
      $q,
      $rootScope,
      $state,
      $translate,
      $window,
      appConfig,
      getSelectedLanguage,
      globals,
      storage,
      ObservableValue,
      SessionStorageService,
      { documentHasFocus$ },
      isInsideAFrame,
      isInDesktopShell,
      TavrinStore,
      TavrinUrlService,
      utils,
    ) => {
      const { onChange, triggerChange } = ChangeCallbackMixin();
      const currentUser$ = ObservableValue<CurrentUser | null>(null);
      /** Nothing until the data SDK has been asked. */
      const token$ = ObservableValue<string | null>();
      const isAuthenticated$ = $rootScope.ComputedObservableValue([token$], Boolean);
      const isRegistered$ = $rootScope.ComputedObservableValue([currentUser$], Boolean);
      const initialSync = $q.defer<unknown>();

      /* ---------------------------------------------------------------- who is signed in */

      /** The next change of the current user is this page's own doing. */
      let isOwnChange = false;
      let pendingLoad: angular.IPromise<CurrentUser | null> | undefined;
      let isWatching = false;
      /** Tokens that the service has refused: a cookie may still hold one. */
      const refusedTokens = new Set<string | null>();

      function setCurrentUser(user: CurrentUser | null) {
        const hasSignedIn = !service.currentUser && user;
        service.currentUser = user;
        if (hasSignedIn) afterSignIn(user);
        triggerChange();
        return user;
      }

      /** Who was given the password of a list has a token that belongs to nobody. */
      const opensProtectedAccess = async () =>
        (await TavrinStore.accesses().load()).some(({ provider }) => provider === TavrinControlsShared.accessProviders.PASSWORD);

      /** Without this, every screen would fail with it, the one for signing in included. */
      async function forgetToken(token: string) {
        refusedTokens.add(token);
        if (storage.getItem(tokenKey) === token) storage.removeItem(tokenKey);
        // another tab may have signed in meanwhile
        const current = TavrinStore.accessToken().get();
        if (!current || current === token) await TavrinStore.clearAccessToken();
      }

      async function loadCurrentUser(): Promise<CurrentUser | null> {
        const token = await TavrinStore.accessToken().load();
        if (token) {
          try {
            return await TavrinStore.currentUser().load();
          } catch (error) {
            if (!isRefusal(error)) throw error;
            if (await opensProtectedAccess()) return null;
            await forgetToken(token);
          }
        }
        for (const findToken of [() => storage.getItem(tokenKey), readTokenCookie]) {
          const stored = findToken();
          if (!stored || refusedTokens.has(stored)) continue;
          try {
            return await service.loginWithToken(stored);
          } catch (error) {
            if (!isRefusal(error)) throw error;
          } finally {
            // nobody has seen the change that this has caused
            if (!isWatching) isOwnChange = false;
          }
        }
        return null;
      }

      function updateCurrentUser(change?: { user: CurrentUser | null }): angular.IPromise<CurrentUser | null> {
        if (pendingLoad) return pendingLoad;
        if (change) return $q.resolve(setCurrentUser(change.user));
        pendingLoad = $q
          .when(loadCurrentUser())
          .then((user) => {
            if (!isWatching) watcher.start();
            isWatching = true;
            return setCurrentUser(user);
          })
          .finally(() => {
            pendingLoad = undefined;
          });
        return pendingLoad;
      }

      /** At every start with a user and after every sign-in. Nobody waits for it. */
      function afterSignIn(user: CurrentUser) {
        if (storage.getItem('tavrin-template-chosen-while-logged-out')) {
          $injector
            .get('tavrinLazyLoad')
            .load('tavrin.templates', ['TemplatesService'])
            .then(({ TemplatesService }) => TemplatesService.createCachedTemplates())
            .catch((error) => console.error('Could not use the template that was chosen before signing in:', error));
        }
        service.setTimezone().catch(noop);
        const language = user.settings?.language ? undefined : getSelectedLanguage()?.key;
        if (language) service.updateUserSettings(getLocalizedUserSettings(language)).catch(noop);
      }

      /* ---------------------------------------------------------------- where the token stands */

      const isOnPublicSubdomain = TavrinUrlService.isPublicSubdomain();
      const { host, hostname } = $window.location;
      const isLocalHost = host.startsWith('192.168') || hostname === 'localhost';
      const isOrdinaryPage = !globals.isMobileApp && !isOnPublicSubdomain;

      const initialToken: angular.IPromise<string | null> = isOnPublicSubdomain
        ? $q.resolve(null)
        : (TavrinStore.accessToken().load() as angular.IPromise<string | null>);
      const initialTokenRead = initialToken.then((token) => {
        // the data SDK may have reported a newer one meanwhile
        if (token$.getValue() === undefined) token$.setValue(token || null);
      });

      /** Signing in and out on another page of the site shows in the cookie alone when that page has a data SDK of its own. */
      function followCookie() {
        const cookie = readTokenCookie();
        if (cookie === token$.getValue() || refusedTokens.has(cookie)) return;
        // the watcher is to take what comes of it as a change made elsewhere
        if (cookie) signInWithToken(cookie).catch(noop);
        else if (service.currentUser) TavrinStore.internalLogout({ keepsChanges: true }).catch(noop);
      }

      function keepTokenInStep(firstLoad: angular.IPromise<unknown>) {
        TavrinStore.accessToken().subscribe((token) => {
          token$.setValue(token || null);
          if (token) storage.setItem(tokenKey, token);
          else storage.removeItem(tokenKey);
        });
        const onFocus = (callback: () => void) => documentHasFocus$.onChange((hasFocus) => hasFocus && callback());

        initialTokenRead.then(() => {
          if (isOrdinaryPage && !isLocalHost && !isInsideAFrame && !isInDesktopShell) {
            firstLoad.catch(noop).then(followCookie);
            onFocus(followCookie);
          }
          if (isOrdinaryPage && isInsideAFrame && appConfig.get('supportsMSTeamsIntegration')) {
            token$.stream((token) => writeTokenCookie(token ?? null, '; Secure; SameSite=None'));
          }
          if (isInDesktopShell) {
            const secure = globals.environment === 'development' ? '' : '; Secure';
            const write = () => {
              const token = token$.getValue() ?? null;
              if (token !== readTokenCookie()) writeTokenCookie(token, `; SameSite=Strict${secure}`);
            };
            token$.stream(write);
            onFocus(write);
          }
        }, noop);
      }

      /* ---------------------------------------------------------------- signing in and out */

      /** One that fails changes nothing here: the next change is somebody else's, and must not pass for this one. */
      const asOwnChange = <Result>(change: () => angular.IPromise<Result>): angular.IPromise<Result> => {
        isOwnChange = true;
        return change().catch((error) => {
          isOwnChange = false;
          return $q.reject(error);
        });
      };

      const signInWithToken = (token: string): angular.IPromise<CurrentUser> =>
        TavrinStore.loginViaToken({ token }).catch((error) =>
          isRefusal(error) ? $q.when(forgetToken(token)).then(() => $q.reject(error)) : $q.reject(error),
        );

      /** Bypasses `$http`, whose interceptor would take a 401 for the end of the current session. */
      async function fetchOwnerOfToken(token: string): Promise<CurrentUser | null> {
        const response = await fetch(TavrinUrlService.getAbsolutePath('/api/v1/users/me'), {
          headers: { authorization: `Bearer ${encodeURIComponent(token)}` },
        });
        if (response.status === 401 || response.status === 403) return null;
        const body = await response.json();
        if (!response.ok) throw body.error;
        return body;
      }

      function logoutRequest(options: unknown = {}) {
        const { iframesource } = validateParameters(options, logoutParameters);
        const source = iframesource ?? $state.params.iframesource;
        const device = globals.isMobileApp ? $injector.get('TavrinMobilePushNotificationService').getDevice() : null;
        return { ...(source ? { iframesource: source } : {}), ...device };
      }

      /* ---------------------------------------------------------------- settings */

      const guestSettings$ = $rootScope.PersistedObservableValue<Partial<UserSettings>>({
        key: 'tavrin-guest-user-settings',
        value: {},
        storage: SessionStorageService,
      });
      const language$ = ObservableValue(getSelectedLanguage()?.key);
      $rootScope.$on('$translateChangeSuccess', () => language$.setValue(getSelectedLanguage()?.key));

      const userSettings$: ReadOnlyObservableValue<UserSettings> = $rootScope.ComputedObservableValue(
        [currentUser$, guestSettings$, language$],
        (user, guestSettings, language) =>
          utils.getUserSettingsForAppWithDefaults({
            // a copy, since it is completed in place
            userSettings: user ? { ...user.settings } : { ...(language ? getLocalizedUserSettings(language) : {}), ...guestSettings },
          }),
      );

      const service: AuthenticationService = {
        currentUser: null,
        currentUser$: currentUser$.readOnly(),
        onChange,
        requestCurrentUser: () => (service.currentUser ? $q.resolve(service.currentUser) : updateCurrentUser()),
        updateCurrentUser,
        getCurrentUserId: () => service.currentUser?.id,
        getFullname: (user) => (user ? user.fullname : $translate.instant('ORGANIZATION_GUEST')),
        getInitials: (user) => (user ? user.initials : 'GU'),

        isGuest: () => !service.currentUser,
        isAuthenticated$,
        isAuthenticated: () => isAuthenticated$.getValue(),
        checkAuthenticated: () => initialTokenRead.then(() => isAuthenticated$.getValue()),
        isRegistered$,
        isRegistered: () => isRegistered$.getValue(),
        isCurrentAppInstalled: () => !!service.currentUser?.appInstances?.some(({ appType }) => appType === globals.appType),
        whenInitialUserResourceSyncDone: initialSync.promise,

        login(emailOrUsername, password, token, nextState) {
          return asOwnChange(() => TavrinStore.login({ emailOrUsername, password, token })).then(
            // a screen that does not open is no failed sign-in: whoever handles errors of screens shows it
            (result) =>
              $q
                .resolve()
                .then(() => service.onAfterLogin({ nextState }))
                .then(
                  () => result,
                  () => result,
                ),
            (error) => {
              TavrinStore.clearAccessToken().catch(noop);
              return $q.reject(error);
            },
          );
        },
        loginWithToken: (token) => asOwnChange(() => signInWithToken(token)),
        getOwnerOfToken: (token) => $q.when(fetchOwnerOfToken(token)),
        register: (record) =>
          asOwnChange(() => TavrinStore.register(record)).then((result) => {
            $injector.get('TavrinUserTrackingService').trackRegisterConversion();
            return result;
          }),
        logout(options) {
          const request = logoutRequest(options);
          return asOwnChange(() => TavrinStore.logout(request)).then(() => {
            const desktop = $injector.get('TavrinDesktopService');
            if (desktop.isDesktopApp()) desktop.closeOtherWindows();
            return null;
          });
        },
        logoutOtherDevices: (options) => TavrinStore.logoutOtherDevices(logoutRequest(options)),

        sanitizeNextState(name) {
          const stateName = String(name ?? '').replace(/^\W+/, '');
          return (stateName && $state.get(stateName)?.name) || null;
        },
        onAfterLogin({ nextState }) {
          const name = service.sanitizeNextState(nextState);
          const storage = $injector.get('SessionStorageService');
          const returnUrl = storage.getItem(returnUrlKey);
          if (returnUrl) storage.removeItem(returnUrlKey);
          if (returnUrl && !name) {
            $injector.get('$location').url(returnUrl).replace();
            return undefined;
          }
          const move = name ? $state.go(name, {}, { location: 'replace' }) : null;
          // the name comes from an address: its state may need more than a name
          if (move && move.transition?.valid() !== false) return move as unknown as angular.IPromise<unknown>;
          $injector.get('TavrinHistoryService').goBackToLastState();
          return undefined;
        },
        hasSessionEnded: () => hasSessionEnded(),
        startActiveUserAuth() {
          isOwnChange = true;
        },
        verifyEmail({ emailAllId, timestamp, hash, didRegister }) {
          const isGuest = service.isGuest();
          const request = { emailAllId, timestamp, hash, ...(isGuest && didRegister === true ? { didRegister } : {}) };
          return TavrinStore.verifyEmail(request).then(({ user, token }) => {
            $injector.get('TavrinUserTrackingService').trackEmailVerificationConversion();
            return isGuest && token ? service.loginWithToken(token) : user;
          });
        },
        changePassword: (record) =>
          $injector
            .get('UserModelService')
            .changePasswordForMe(record as any)
            .then(({ token }) => TavrinStore.loginViaToken({ token })),
        changeConnectors(tokens) {
          const setTokens = (changed: typeof tokens) => {
            if (service.currentUser) service.currentUser = { ...service.currentUser, tokens: changed };
            triggerChange();
            return changed;
          };
          setTokens({ ...service.currentUser?.tokens, ...tokens });
          return $injector.get('UserModelService').changeTokensForMe(tokens).then(setTokens);
        },

        userSettings$,
        getUserSettings: () => userSettings$.getValue(),
        updateUserSettings(settings, options) {
          if (service.currentUser) {
            return TavrinStore.dispatch(TavrinStore.currentUser().updateSettings(settings), { addToUndoStack: false, ...options });
          }
          guestSettings$.setValue({ ...guestSettings$.getValue(), ...settings });
          triggerChange();
          return $q.resolve(null);
        },
        setTimezone(name) {
          const { currentUser } = service;
          const timezone = (name && findTimezone(name)) || getOwnTimezone();
          return !currentUser || !timezone || timezone === currentUser.timezone
            ? $q.resolve(currentUser)
            : TavrinStore.changeTimezone(timezone);
        },
        getTimezone: () => service.currentUser?.timezone || getOwnTimezone(),

        profileDialog: null,
        openProfileDialog(params) {
          service.profileDialog?.cancel();
          const { makeDialog } = $injector.get('tavrinLazyLoad');
          const made = isRegistered$.getValue()
            ? makeDialog('tavrin.dialogs', 'UserProfileDialog')(params)
            : makeDialog('tavrin.dialogs', 'GuestProfileDialog')();
          made
            .then((dialog) => {
              service.profileDialog = dialog;
              const forget = () => {
                if (service.profileDialog === dialog) service.profileDialog = null;
              };
              dialog.open().then(forget, forget);
            })
            .catch((error) => console.error('Could not open the profile:', error));
          return null;
        },
      };

      const watcher = makeCurrentUserWatcher({
        authentication: service,
        store: TavrinStore,
        takeOwnChange() {
          const wasOwnChange = isOwnChange;
          isOwnChange = false;
          return wasOwnChange;
        },
        getTranslate: () => $translate.onReady().then(() => $translate.instant),
        getConfirmService: () => $injector.get('TavrinConfirmService'),
        goToLogout() {
          const url = $injector.get('$location').url();
          // signing out reloads the page, and with it the history of states
          if (!/^\/(login|logout|register)\b/.test(url)) $injector.get('SessionStorageService').setItem(returnUrlKey, url);
          return $state.go('logout');
        },
        reload: () => $window.location.reload(),
      });

      onChange(() => {
        $window.document.querySelector('.tavrin-body')?.classList.toggle('tavrin-is-user', !service.isGuest());
        $window.document.querySelector('.tavrin-body')?.classList.toggle('tavrin-is-guest', service.isGuest());
        currentUser$.setValue(service.currentUser);
      });

      const firstLoad = service.requestCurrentUser();
      firstLoad.catch(noop);
      keepTokenInStep(firstLoad);

      /**
       * The data SDK answers with the user that it has stored, whatever the service says of the token: a session that ended on
       * another device shows in other requests first.
       */
      async function hasSessionEnded(): Promise<boolean> {
        await firstLoad;
        if (!service.currentUser) return false;
        try {
          await TavrinStore.syncCurrentUser();
        } catch (error) {
          if (isRefusal(error) && !(await opensProtectedAccess())) {
            watcher.handleSessionEnd();
            return true;
          }
        }
        return false;
      }
      $rootScope.$on('$stateChangeError', (_event, _to, _toParams, _from, _fromParams, rejection) => {
        if (errorOfState(rejection)?.code === TavrinErrorCodes.UNAUTHENTICATED.code) hasSessionEnded().catch(noop);
      });

      const endFirstSync = token$.stream((token) => {
        if (!token) return;
        const settle =
          <Value>(end: (value: Value) => void) =>
          (value: Value) => {
            endFirstSync();
            end(value);
          };
        // a refused token was nobody's sign-in: the next one counts
        TavrinStore.syncAllUserResources().then(settle(initialSync.resolve), (error) =>
          isRefusal(error) ? hasSessionEnded().catch(noop) : settle(initialSync.reject)(error),
        );
      });
      // whoever waits for it sees the failure
      initialSync.promise.catch(noop);

      return service;
    },
  ),
);
