import { startAttempt } from '../binding/failureToast';
import { ignoreCancel } from '../binding/ignoreCancel';
import { ObservableValue } from '../binding/observableValue';
import { expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import type { OAuthClient } from '../shared/records';
import type { DialogHandle } from '../ui/contracts';
import '/templates/admin/admin-oauth.html';

const isTrusted = ({ url, privacyPolicyUrl, termsOfServiceUrl }: OAuthClient) =>
  [url, privacyPolicyUrl, termsOfServiceUrl].every((link) => link !== null && link !== undefined);

lazyModule('tavrin.admin').controller(
  'AdminOAuthController',
  inject(['$injector', '$scope', 'tavrinLazyLoad', 'TavrinRestInternal'], ($injector, $scope, { makeDialog }, TavrinRestInternal) => {
    const { firstPartyClients$, clientsAreLoading$ } = expose($scope, {
      firstPartyClients$: ObservableValue<(OAuthClient & { trusted: boolean })[]>([]),
      clientsAreLoading$: ObservableValue(false),
      openClient: (client: OAuthClient) => reloadAfter(makeDialog('tavrin.dialogs', 'OAuthClientDetailsDialog')(client)),
      createClient: () => reloadAfter(makeDialog('tavrin.dialogs', 'OAuthCreateClientDialog')({ isFirstParty: true })),
    });

    async function load() {
      const tellFailure = startAttempt($injector, { title: 'Something went wrong while loading the clients.' });
      clientsAreLoading$.setValue(true);
      try {
        const clients = await TavrinRestInternal.get<OAuthClient[]>('admin/oauth/first-party-clients');
        firstPartyClients$.setValue(clients.map((client) => ({ ...client, trusted: isTrusted(client) })));
      } catch (error) {
        console.warn(error);
        firstPartyClients$.setValue([]);
        tellFailure(error);
      }
      clientsAreLoading$.setValue(false);
    }

    const reloadAfter = async (dialog: PromiseLike<DialogHandle>) => ignoreCancel((await dialog).open().then(load));
    void load();
  }),
);
