import type { OAuthClient } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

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
    OAuthAuthorizationDialog: (parameters: Record<string, any>) => DialogHandle;
  }
}
