import type { OAuthClient, OAuthRequest } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

/** If the request could not be read, it only contains `requestKey` and `error`. */
export type OAuthAuthorizationRequest = Partial<OAuthRequest> & { requestKey: string; error?: { name?: string; code?: string } };

declare module '../../framework/injectables' {
  interface Injectables {
    // in the lazy module "tavrin.dialogs"
    UserInstalledAppsDialog: () => DialogHandle;
    /** Shows the credentials of a developer's OAuth client. The secret is never shown again. */
    OAuthClientCredentialsDialog: (parameters: { clientId: string; clientSecret: string }) => DialogHandle;
    OAuthClientDetailsDialog: (client: OAuthClient) => DialogHandle;
    OAuthCreateClientDialog: (parameters?: { isFirstParty?: boolean }) => DialogHandle;
    OAuthClientsDialog: () => DialogHandle;
    /** Shows the request, or the error if it could not be read. */
    OAuthAuthorizationDialog: (request: OAuthAuthorizationRequest) => DialogHandle;
  }
}
