/*
 * Creates the service that knows who is signed in, and keeps it in step with the data SDK, the
 * local storage, the cookie and other tabs. The user and the token are tracked separately: the
 * user passes through `updateCurrentUser` and `setCurrentUser` to `triggerChange`, while the token
 * arrives in `token$` from the data SDK. Creating the service starts the first load, and the
 * watcher for changes of the user starts after a load has succeeded. Sign-ins and sign-outs of
 * this page set `isOwnChange` beforehand, which the watcher takes to tell them from changes made
 * elsewhere. Refused requests and failed screens lead to `hasSessionEnded`, which asks the server
 * before a session is ended.
 */
import { noop } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { formAnswersPrefix } from '../../shared/constants/publicPages';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { CurrentUser } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { findTimezone, getOwnTimezone } from '../../shared/utils/dates/timezones';
import { getLocalizedUserSettings } from '../../shared/utils/regionalSettings';
import { type ParametersFor, validateParameters } from '../../shared/utils/validateParameters';
import { wait } from '../../shared/utils/wait';
import type { AuthenticationService } from '../contracts';
import { errorOfState } from '../errors/errorOfState';
import { makeWayAfterLogin } from './afterLogin';
import { keepCookieInStep } from './cookieSync';
import { makeCurrentUserWatcher } from './currentUserWatcher';
import { isRefusal } from './isRefusal';
import { makeTokenCheck } from './tokenCheck';
import { readTokenCookie } from './tokenCookie';
import { makeUserSettings } from './userSettings';

const tokenReplacementTime = 1000;
const logoutParameters = { iframesource: { type: ['string', 'null'], default: null } } as const;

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
      'getSelectedLanguage',
      'globals',
      'LocalStorageService',
      'TavrinStore',
      'TavrinUrlService',
    ],
    ($injector, $q, $rootScope, $state, $translate, $window, getSelectedLanguage, globals, storage, TavrinStore, TavrinUrlService) => {
      // Assigning `service.currentUser` notifies nobody. `triggerChange` has to follow, and a
      // listener further down then copies the user to `currentUser$`.
      const { onChange, triggerChange } = ChangeCallbackMixin();
      const currentUser$ = ObservableValue<CurrentUser | null>(null);
      /** Undefined until the data SDK has returned the token. */
      const token$ = ObservableValue<string | null>();
      // An unknown token counts as signed out here. Code that must tell the two apart waits for
      // `checkAuthenticated`.
      const isAuthenticated$ = computed($rootScope, [token$], Boolean);
      // Goes by the user, not the token: with a token that merely opens a protected list,
      // `isAuthenticated$` is true and this is false.
      const isRegistered$ = computed($rootScope, [currentUser$], Boolean);
      const initialSync = $q.defer<unknown>();
      const tokens = makeTokenCheck($injector);
      const wayAfterLogin = makeWayAfterLogin($injector);

      /* ---------------------------------------------------------------- the current user */

      /** Whether the next change of the current user is caused by this page. */
      let isOwnChange = false;
      // The running load, shared by callers that ask for the user meanwhile, so that a token is
      // not tried twice in parallel.
      let pendingLoad: angular.IPromise<CurrentUser | null> | undefined;
      let isWatching = false;

      function setCurrentUser(user: CurrentUser | null) {
        // Compared before the assignment. A change from nobody to a user counts as a sign-in, but
        // one from user 1 to user 2 or an update of the same user does not.
        const hasSignedIn = !service.currentUser && user;
        // Must come before `afterSignIn`, whose `setTimezone` compares with the timezone of
        // `service.currentUser`.
        service.currentUser = user;
        if (hasSignedIn) afterSignIn(user);
        triggerChange();
        return user;
      }

      // Tries the token of the data SDK, then that of the local storage, then the cookie. A
      // refusal leads on to the next source; another error, such as being offline, ends the load
      // and keeps the token for a later attempt.
      async function loadCurrentUser(): Promise<CurrentUser | null> {
        const token = await TavrinStore.accessToken().load();
        if (token) {
          try {
            return await TavrinStore.currentUser().load();
          } catch (error) {
            if (!isRefusal(error)) throw error;
            // Such a token has no user but is still needed. Signing in with a stored token would
            // replace it, so the search ends here.
            if (await tokens.opensProtectedAccess()) return null;
            await tokens.forget(token);
          }
        }
        // The sources are read one at a time, after the refused token has been forgotten, so a
        // copy of it in the storage does not come back.
        for (const findToken of [tokens.getStored, readTokenCookie]) {
          const stored = findToken();
          if (!stored || tokens.isRefused(stored)) continue;
          try {
            // `await` is needed although the promise is returned: without it, a refusal would skip
            // this `catch`, and the `finally` would run before the sign-in has ended.
            return await service.loginWithToken(stored);
          } catch (error) {
            if (!isRefusal(error)) throw error;
          } finally {
            // nobody was notified of the change, so reset the flag
            if (!isWatching) isOwnChange = false;
          }
        }
        return null;
      }

      function updateCurrentUser(change?: { user: CurrentUser | null }): angular.IPromise<CurrentUser | null> {
        // A running load has priority, even over a given `change`: the caller receives the result
        // of the load.
        if (pendingLoad) return pendingLoad;
        if (change) return $q.resolve(setCurrentUser(change.user));
        pendingLoad = $q
          .when(loadCurrentUser())
          .then((user) => {
            // Started after the load, so that a sign-in with a stored token is not reported as a
            // foreign one. If the load fails, the watcher waits for the next one that succeeds.
            if (!isWatching) watcher.start();
            isWatching = true;
            return setCurrentUser(user);
          })
          .finally(() => {
            // Also cleared after an error, so that the next request tries again instead of
            // receiving the old failure.
            pendingLoad = undefined;
          });
        return pendingLoad;
      }

      /** Runs in the background after every start with a signed-in user, and after every sign-in. */
      function afterSignIn(user: CurrentUser) {
        if (storage.getItem('tavrin-template-chosen-while-logged-out')) {
          // The promise also resolves if copying fails, because the error is logged here. Code
          // that waits for it is not blocked.
          service.whenChosenTemplateIsCopied = $injector
            .get('tavrinLazyLoad')
            .load('tavrin.templates', ['TemplatesService'])
            .then(({ TemplatesService }) => TemplatesService.createCachedTemplates())
            .catch((error) => console.error('Could not use the template that was chosen before signing in:', error));
        }
        service.setTimezone().catch(noop);
        // Settings are saved only if the account has no language. With `{ language: 'en' }`
        // nothing is sent; with `{}` the selected language and the regional settings that go with
        // it are.
        const language = user.settings?.language ? undefined : getSelectedLanguage()?.key;
        if (language) service.updateUserSettings(getLocalizedUserSettings(language, navigator.languages)).catch(noop);
      }

      /* ---------------------------------------------------------------- the access token */

      const initialToken: angular.IPromise<string | null> = TavrinUrlService.isPublicSubdomain()
        ? $q.resolve(null)
        : (TavrinStore.accessToken().load() as angular.IPromise<string | null>);
      // On a public subdomain the initial token is null without asking the data SDK. Otherwise
      // this rejects if the token cannot be read, and `checkAuthenticated` with it.
      const initialTokenRead = initialToken.then((token) => {
        // the data SDK may have reported a newer token meanwhile
        if (token$.getValue() === undefined) token$.setValue(token || null);
      });

      function keepTokenInStep(firstLoad: angular.IPromise<unknown>) {
        // Subscribes while the service is being created, before the initial token has arrived, so
        // no change is missed in between. `tokens.store` also receives null, after a sign-out.
        TavrinStore.accessToken().subscribe((token) => {
          token$.setValue(token || null);
          tokens.store(token);
        });
        const { isRefused, signIn } = tokens;
        // The cookie is compared with the token, so this has to wait until the token is known. If
        // it cannot be read, the cookie is left alone.
        initialTokenRead.then(
          () => keepCookieInStep($injector, { token$, firstLoad, isRefused, signIn, isSignedIn: () => !service.isGuest() }),
          noop,
        );
      }

      /* ---------------------------------------------------------------- signing in and out */

      /**
       * Marks a change of the user as caused by this page. Removes the mark if the change fails, so that it does not affect a later
       * change that was made elsewhere.
       */
      const asOwnChange = <Result>(change: () => angular.IPromise<Result>): angular.IPromise<Result> => {
        // Set before the request, because the data SDK can report the new user before its promise
        // resolves. After a success the mark stays until the watcher takes it.
        isOwnChange = true;
        return change().catch((error) => {
          isOwnChange = false;
          return $q.reject(error);
        });
      };

      function logoutRequest(options: ParametersFor<typeof logoutParameters> = {}) {
        const { iframesource } = validateParameters(options, logoutParameters);
        // A source passed by the caller wins over the one in the URL. If both are missing, the key
        // is left out instead of being sent as null.
        const source = iframesource ?? $state.params.iframesource;
        const device = globals.isMobileApp ? $injector.get('TavrinMobilePushNotificationService').getDevice() : null;
        return { ...(source ? { iframesource: source } : {}), ...device };
      }

      // `isGuest` is passed as a function because `service` does not exist yet at this point;
      // reading it now would throw.
      const settings = makeUserSettings($injector, { currentUser$, triggerChange, isGuest: () => service.isGuest() });

      const service: AuthenticationService = {
        currentUser: null,
        currentUser$: currentUser$.readOnly(),
        onChange,
        // Answers at once if the user is known. Otherwise it joins the running load or starts one.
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
          // The error handler is the second argument of `then`, so it runs for a failed sign-in
          // but not for errors of the next screen. Calling `onAfterLogin` inside a `then` also
          // catches what it throws synchronously.
          return asOwnChange(() => TavrinStore.login({ emailOrUsername, password, token })).then(
            // Errors of the next screen are not errors of the sign-in. The router reports them.
            (result) =>
              $q
                .resolve()
                .then(() => service.onAfterLogin({ nextState }))
                .then(
                  () => result,
                  () => result,
                ),
            (error) => {
              // Not awaited, and its own failure is ignored, so that the caller receives the
              // reason why the sign-in failed.
              TavrinStore.clearAccessToken().catch(noop);
              return $q.reject(error);
            },
          );
        },
        loginWithToken: (token) => asOwnChange(() => tokens.signIn(token)),
        getOwnerOfToken: tokens.getOwner,
        // signs nobody in: the link in the e-mail does, perhaps in another tab
        register: (record) =>
          TavrinStore.register(record).then((result) => {
            $injector.get('TavrinUserTrackingService').trackRegisterConversion();
            return result;
          }),
        logout(options) {
          // Read before the request, because signing out changes the token.
          const request = logoutRequest(options);
          // if the session has ended before, the drafts wait for their user
          const hasSession = !TavrinStore.accessToken().hasEnded();
          // The clean-up runs after a successful sign-out. If the request fails, the user is still
          // signed in and keeps the drafts and form answers.
          return asOwnChange(() => TavrinStore.logout(request)).then(() => {
            if (hasSession) $injector.get('TextDrafts').removeAll();
            const tabStorage = $injector.get('SessionStorageService');
            for (const key of tabStorage.getKeys()) if (key.startsWith(formAnswersPrefix)) tabStorage.removeItem(key);
            const desktop = $injector.get('TavrinDesktopService');
            if (desktop.isDesktopApp()) desktop.closeOtherWindows();
            return null;
          });
        },
        logoutOtherDevices: (options) => TavrinStore.logoutOtherDevices(logoutRequest(options)),

        sanitizeNextState: wayAfterLogin.sanitizeNextState,
        onAfterLogin: wayAfterLogin.onAfterLogin,
        returnAfterLogin: wayAfterLogin.rememberUrl,
        hasSessionEnded: () => hasSessionEnded(),
        startActiveUserAuth() {
          // For a sign-in that another part of the page carries out, without `asOwnChange`. It has
          // to be called before the user changes, or the page would report its own sign-in as a
          // foreign one.
          isOwnChange = true;
        },
        verifyEmail({ emailAllId, timestamp, hash, didRegister }) {
          // Noted before the request, so that a sign-in during it does not alter how the answer is
          // used. A guest is signed in with the returned token; a signed-in user keeps the present
          // session.
          const isGuest = service.isGuest();
          const request = { emailAllId, timestamp, hash, ...(isGuest && didRegister === true ? { didRegister } : {}) };
          return TavrinStore.verifyEmail(request).then(({ user, token }) => {
            $injector.get('TavrinUserTrackingService').trackEmailVerificationConversion();
            return isGuest && token ? service.loginWithToken(token) : user;
          });
        },
        // The new password comes with a new token, which is handed to the data SDK so that this
        // device stays signed in.
        changePassword: (record) =>
          $injector
            .get('UserModelService')
            .changePasswordForMe(record)
            .then(({ token }) => TavrinStore.loginViaToken({ token })),
        changeConnectors(tokens) {
          const keys = Object.keys(tokens) as (keyof typeof tokens)[];
          // leaves the other tokens as they are, because another change may have saved them meanwhile
          const setFrom = (source: typeof tokens) => {
            const changed = Object.fromEntries(keys.map((key) => [key, source[key]]));
            const { currentUser } = service;
            // Builds a new user object instead of changing the old one, so code that holds the
            // former user does not see it change.
            if (currentUser) service.currentUser = { ...currentUser, tokens: { ...currentUser.tokens, ...changed } };
            triggerChange();
            return source;
          };
          // Copied before the first `setFrom`, which replaces the values. Without a user this is
          // an empty object.
          const former = { ...service.currentUser?.tokens };
          setFrom(tokens);
          return $injector
            .get('UserModelService')
            .changeTokensForMe(tokens)
            .then(setFrom, (error) => {
              setFrom(former);
              return $q.reject(error);
            });
        },

        ...settings,
        setTimezone(name) {
          const { currentUser } = service;
          // A missing or unknown name falls back to the timezone of the device. Nothing is sent
          // for guests, or if the account already has that timezone.
          const timezone = (name && findTimezone(name)) || getOwnTimezone();
          return !currentUser || !timezone || timezone === currentUser.timezone
            ? $q.resolve(currentUser)
            : TavrinStore.changeTimezone(timezone);
        },
        getTimezone: () => service.currentUser?.timezone || getOwnTimezone(),

        profileDialog: null,
        openProfileDialog(params) {
          // At most one profile is open, so a former dialog is cancelled first.
          service.profileDialog?.cancel();
          const { makeDialog } = $injector.get('tavrinLazyLoad');
          const made = isRegistered$.getValue()
            ? makeDialog('tavrin.dialogs', 'UserProfileDialog')(params)
            : makeDialog('tavrin.dialogs', 'GuestProfileDialog')();
          made
            .then((dialog) => {
              service.profileDialog = dialog;
              const forget = () => {
                // A cancelled dialog may settle after its successor has been stored. The
                // comparison keeps it from clearing the newer one.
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
        // Reads and clears the mark in one step, so it covers a single change. After a `login` the
        // first call returns true and the next one false, so a later change by another tab is
        // noticed.
        takeOwnChange() {
          const wasOwnChange = isOwnChange;
          isOwnChange = false;
          return wasOwnChange;
        },
        // Counts text drafts as well as changes still waiting in the queue of the data SDK.
        hasUnsavedWork: () => $injector.get('TextDrafts').getKeys().length > 0 || TavrinStore.getQueue().length > 0,
        getTranslate: () => $translate.onReady().then(() => $translate.instant),
        getConfirmService: () => $injector.get('TavrinConfirmService'),
        goToLogout() {
          // Must come before the navigation, which changes the URL that is to be remembered.
          wayAfterLogin.rememberUrl();
          return $state.go('logout');
        },
        reload: () => $window.location.reload(),
      });

      // Registered before the first load, so that its result already reaches the page classes and
      // `currentUser$`. This is where `currentUser$` is written, so a change without
      // `triggerChange` would not reach its subscribers.
      onChange(() => {
        $window.document.querySelector('.tavrin-body')?.classList.toggle('tavrin-is-user', !service.isGuest());
        $window.document.querySelector('.tavrin-body')?.classList.toggle('tavrin-is-guest', service.isGuest());
        currentUser$.setValue(service.currentUser);
      });

      const firstLoad = service.requestCurrentUser();
      // Callers of `requestCurrentUser` get the error from their own call; this keeps the promise
      // held here from being reported as unhandled.
      firstLoad.catch(noop);
      keepTokenInStep(firstLoad);

      /**
       * The data SDK returns the stored user even if the server refuses the token. So if a session has ended on another device, other
       * requests fail first.
       */
      async function hasSessionEnded(): Promise<boolean> {
        // Without this, a check during the start would find no user yet and return false. It
        // rejects if the first load failed, so the callers below ignore errors.
        await firstLoad;
        if (!service.currentUser) return false;
        try {
          // Asks the server, unlike `currentUser().load()`. Only a refusal ends the session; after
          // a network error the result is false.
          await TavrinStore.syncCurrentUser();
        } catch (error) {
          if (isRefusal(error) && !(await tokens.opensProtectedAccess())) {
            watcher.handleSessionEnd();
            return true;
          }
        }
        return false;
      }
      $rootScope.$on('$stateChangeError', (_event, _to, _toParams, _from, _fromParams, rejection) => {
        if (errorOfState(rejection)?.code === TavrinErrorCodes.UNAUTHENTICATED.code) hasSessionEnded().catch(noop);
      });
      $rootScope.$on('tavrin-offline-data-dropped', () => $window.location.reload());
      let refusedToken: string | null | undefined;
      $rootScope.$on('tavrin-access-token-refused', () => {
        const token = token$.getValue();
        // Several requests can fail with the same token, and each emits this event. Remembering
        // the token leads to one check for all of them, while a new token is checked again.
        if (!token || token === refusedToken) return;
        refusedToken = token;
        // Changing the password or signing out other devices also replaces the token of this one. The response may not have arrived yet.
        void wait(tokenReplacementTime)
          .then(() => hasSessionEnded())
          .catch(noop);
      });

      // Runs the first sync for the initial token or, for a visitor, after the sign-in. A success
      // or an error other than a refusal settles `initialSync` and ends the subscription. A
      // refusal leaves both open, so the next token starts another sync.
      const endFirstSync = token$.stream((token) => {
        if (!token) return;
        const settle =
          <Value>(end: (value: Value) => void) =>
          (value: Value) => {
            endFirstSync();
            end(value);
          };
        // the refused token did not sign in anybody, so the next one counts
        TavrinStore.syncAllUserResources().then(settle(initialSync.resolve), (error) =>
          isRefusal(error) ? hasSessionEnded().catch(noop) : settle(initialSync.reject)(error),
        );
      });
      // callers that wait for this promise handle the error
      initialSync.promise.catch(noop);

      return service;
    },
  ),
);
