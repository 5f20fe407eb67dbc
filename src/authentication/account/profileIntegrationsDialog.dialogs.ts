/*
 * Runs the dialog for connections to other services: the Trello and Asana switches, apps with
 * access to the account, and the user's API key. The key follows currentUser$, while connector
 * states and the app list are local and are set from the answers to requests. Connectors and the
 * disconnecting of an app share one failure toast, so a new attempt clears the message of the
 * last. Opening the dialog starts the loading of the apps and, except on mobile, the token checks,
 * without waiting for them.
 */
import { makeFailureToast } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ConnectedApp } from '../../shared/records';
import { isPopupClosed } from '../../shared/utils/errorOf';
import { toWebLink } from '../oauth/clientUrls';

const controller = inject(
  [
    '$injector',
    '$scope',
    '$state',
    '$translate',
    'AuthenticationService',
    'TavrinConfirmService',
    'tavrinIsOnMobile',
    'TavrinStore',
    'TavrinUiDialogService',
    'TavrinUrlService',
    'utils',
  ],
  (
    $injector,
    $scope,
    $state,
    $translate,
    AuthenticationService,
    TavrinConfirmService,
    isOnMobile,
    TavrinStore,
    { createDialog },
    TavrinUrlService,
    utils,
  ) => {
    const { currentUser$ } = AuthenticationService;
    const failure = makeFailureToast($injector, undefined, 'integrations');
    const generatingApiKey$ = ObservableValue(false);
    const externalApps$ = ObservableValue<ConnectedApp[]>([]);
    // A failed load is only logged, and the list keeps what it had, at first nothing.
    const loadExternalApps = () =>
      TavrinStore.getOAuthClientsWithAccessToSelf().then(
        (apps: ConnectedApp[]) => externalApps$.setValue(apps),
        (error) => console.warn('The connected apps could not be loaded.', error),
      );

    // check and connect are functions, so that the service behind them is only fetched when a
    // token is checked or the user connects.
    function makeConnector(
      name: string,
      key: 'trello_token' | 'asana_token',
      check: () => PromiseLike<boolean>,
      connect: () => PromiseLike<unknown>,
    ) {
      // Off until a stored token has passed the check or toggle has succeeded; without a token no
      // check is made.
      const isConnected$ = ObservableValue(false);
      // treat a failed check as not connected
      if (currentUser$.getValue()?.tokens[key]) check().then((isValid) => isConnected$.setValue(isValid), console.warn);
      function toggle() {
        // Read once before the request, so that the success handler sets the opposite of the state
        // in which the user clicked.
        const wasConnected = isConnected$.getValue();
        failure.clear();
        // Disconnecting stores null under the connector's key, such as trello_token; connecting
        // opens the pop-up.
        (wasConnected ? AuthenticationService.changeConnectors({ [key]: null }) : connect()).then(
          () => isConnected$.setValue(!wasConnected),
          // closing the pop-up only leaves the switch as it was
          (error) => isPopupClosed(error) || failure.show(error, name),
        );
      }
      return { name, icon: key === 'trello_token' ? 'fa fa-trello' : 'tvi tvi-asana', isConnected$, toggle };
    }
    const [trello, asana] = [() => $injector.get('TrelloService'), () => $injector.get('AsanaService')];

    const ExternalAppDetailsDialog = (app: ConnectedApp) =>
      createDialog({
        title: $translate.instant('PROFILE.SETTINGS.INTEGRATIONS.APP_DETAILS'),
        isForm: false,
        templateUrl: '/templates/authentication/profile/external-app-details-dialog',
        controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
          const links = [
            { title: 'OAUTH.CLIENT_DETAILS.CLIENT_URL_TITLE', url: app.url },
            { title: 'OAUTH.CLIENT_DETAILS.CLIENT_PRIVACY_TITLE', url: app.privacyPolicyUrl },
            { title: 'OAUTH.CLIENT_DETAILS.CLIENT_TERMS_TITLE', url: app.termsOfServiceUrl },
          ];
          // Links without a url are left out, so an app with only a privacy policy gets one entry.
          // The title stays a translation id.
          expose($scope, {
            app,
            links: links.filter(({ url }) => url).map((link) => ({ ...link, href: toWebLink(link.url) })),
            async disconnect() {
              failure.clear();
              try {
                await TavrinStore.disconnectOAuthClientAccess({ clientId: app.id });
                // Not awaited, so the dialog can close while the list is still loading.
                void loadExternalApps();
                $dialog.submit();
              } catch (error) {
                // submit is skipped on failure, so the details stay open.
                failure.show(error, app.name);
              }
            },
          });
        }),
      });

    const apiKey$ = computed($scope, [currentUser$], (user) => user?.api_key);
    expose($scope, {
      connectors: isOnMobile
        ? []
        : [
            makeConnector(
              'Trello',
              'trello_token',
              () => trello().checkTrelloToken(),
              () => trello().openTrelloPopup(),
            ),
            makeConnector(
              'Asana',
              'asana_token',
              () => asana().checkAsanaToken(),
              () => asana().openAsanaPopup(),
            ),
          ],
      integrationsLink: { href: TavrinUrlService.getAbsoluteMarketingPath(TavrinUrlService.marketingPageIds.integrations!) },
      documentationLink: { href: $state.href('apiDocumentation.overview', { page: 'developer-portal' }) },
      apiKey$,
      generatingApiKey$,
      externalApps$,
      ExternalAppDetailsDialog,
      // The non-null assertion relies on copying being offered only when a key exists.
      copyApiKey: () => utils.copyToClipboardWithToast(apiKey$.getValue()!),
      goToDeveloperPortal: () => TavrinUrlService.openInNewTab($state.href('oauthClients', {}, { absolute: true })),
      async generateNewApiKey() {
        // A click while a key is being generated does nothing.
        if (generatingApiKey$.getValue()) return;
        // Only replacing a key needs a confirmation; with no key yet, the first operand is true
        // and the question is skipped.
        const isConfirmed =
          !apiKey$.getValue() ||
          (await TavrinConfirmService.confirmAsBoolean({
            title: $translate.instant('PROFILE.SETTINGS.API_KEY.CHANGE_TITLE'),
            text: $translate.instant('PROFILE.SETTINGS.API_KEY.CHANGE_TEXT'),
            okButtonText: $translate.instant('BUTTONS.CHANGE'),
            okButtonClass: 'tavrin-button-danger',
          }));
        if (!isConfirmed) return;
        generatingApiKey$.setValue(true);
        // the store reports a failure
        await TavrinStore.dispatch(TavrinStore.currentUser().changeApiKey()).catch(console.warn);
        // The catch above turns a failure into a log entry, so the busy state ends in both cases.
        generatingApiKey$.setValue(false);
      },
    });
    void loadExternalApps();
  },
);

lazyModule('tavrin.dialogs').factory(
  'ProfileIntegrationsDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, { createDialog }) =>
      () =>
        createDialog({
          title: $translate.instant('PROFILE.TABS.INTEGRATIONS'),
          isForm: false,
          templateUrl: '/templates/authentication/profile/profile-integrations-dialog',
          controller,
        }),
  ),
);
