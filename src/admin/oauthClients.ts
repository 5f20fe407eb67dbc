/*
 * Lists the first-party OAuth clients and opens the dialogs for viewing and creating them. Each
 * client gets its `trusted` mark when the list arrives, and the list is requested again after a
 * dialog has resolved.
 */
import { ignoreCancel } from '../binding/ignoreCancel';
import { ObservableValue } from '../binding/observableValue';
import { expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import type { OAuthClient } from '../shared/records';
import type { DialogHandle } from '../ui/contracts';
import { makeLoader } from './parts';
import '/templates/admin/admin-oauth.html';

/**
 * All three links must be present; only null and undefined count as missing.
 */
const isTrusted = ({ url, privacyPolicyUrl, termsOfServiceUrl }: OAuthClient) =>
  [url, privacyPolicyUrl, termsOfServiceUrl].every((link) => link !== null && link !== undefined);

lazyModule('tavrin.admin').controller(
  'AdminOAuthController',
  inject(['$injector', '$scope', 'tavrinLazyLoad', 'TavrinRestInternal'], ($injector, $scope, { makeDialog }, TavrinRestInternal) => {
    const firstPartyClients$ = ObservableValue<(OAuthClient & { trusted: boolean })[]>([]);
    const loader = makeLoader<OAuthClient[]>($injector, $scope, {
      title: 'Something went wrong while loading the clients.',
      request: () => TavrinRestInternal.get('admin/oauth/first-party-clients'),
      apply: (clients) => firstPartyClients$.setValue(clients.map((client) => ({ ...client, trusted: isTrusted(client) }))),
    });
    expose($scope, {
      firstPartyClients$,
      loader,
      openClient: (client: OAuthClient) => reloadAfter(makeDialog('tavrin.dialogs', 'OAuthClientDetailsDialog')(client)),
      createClient: () => reloadAfter(makeDialog('tavrin.dialogs', 'OAuthCreateClientDialog')({ isFirstParty: true })),
    });

    // The dialog itself arrives as a promise, so it is awaited before it can be opened. A
    // cancelled dialog causes no reload. If the dialog cannot be obtained, the returned promise
    // rejects without passing through `ignoreCancel`.
    const reloadAfter = async (dialog: PromiseLike<DialogHandle>) => ignoreCancel((await dialog).open().then(loader.load));
    void loader.load();
  }),
);
