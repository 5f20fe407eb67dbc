import type { OAuthClient, OAuthRequest } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

/** With `error` in place of the rest when the request could not be read. */
export type OAuthAuthorizationRequest = Partial<OAuthRequest> & { requestKey: string; error?: { name?: string } };

declare module '../../framework/injectables' {
  interface Injectables {
    // of the lazy module "tavrin.dialogs"
    UserInstalledAppsDialog: () => DialogHandle;
    /** What a developer's client signs in with; the secret is shown only here. */
    OAuthClientCredentialsDialog: (parameters: { clientId: string; clientSecret: string }) => DialogHandle;
    OAuthClientDetailsDialog: (client: OAuthClient) => DialogHandle;
    OAuthCreateClientDialog: (parameters?: { isFirstParty?: boolean }) => DialogHandle;
    OAuthClientsDialog: () => DialogHandle;
    /** The request, or the error that answers it. */
    OAuthAuthorizationDialog: (request: OAuthAuthorizationRequest) => DialogHandle;
  }
}
