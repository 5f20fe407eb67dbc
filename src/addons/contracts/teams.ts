import type { DialogHandle } from '../../ui/contracts';

/** The settings that Teams stores for a tab or connector. */
export interface TeamsPageConfig {
  /** The id of the tab's list, or of the connector's webhook. */
  entityId?: number | string;
  contentUrl?: string;
  suggestedDisplayName?: string;
  configName?: string;
  /** The channel's incoming webhook, which Teams provides. */
  webhookUrl?: string;
}

export interface TeamsContext {
  user?: { id?: string };
  channelName?: string;
}

export interface BotLogoutResult {
  logout: true;
  noClientLoginDetected?: true;
}

export interface MSTeamsService {
  /** Loads the SDK once per page. If that fails, it is not retried. */
  loadMSTeamsSDK(): PromiseLike<unknown>;
  getContext(): PromiseLike<TeamsContext>;
  getSettings(): PromiseLike<TeamsPageConfig | null | undefined>;
  /** Signs the page in with the token from the authentication window. */
  authenticateUser(): PromiseLike<unknown>;
  /** Called in the authentication window. Reports the error, or else the access token. */
  notifyAuthentication(error?: unknown, callbackUrl?: string): PromiseLike<unknown>;
  /** The provider is called when the user saves, and returns the settings to store. */
  registerSettingsProvider(provider: () => TeamsPageConfig | PromiseLike<TeamsPageConfig>): PromiseLike<unknown>;
  updateReadyState(isReady: boolean): PromiseLike<unknown>;
  getListTabContentUrl(parameters: { listShortId: string }): string;
  logoutBotUser(): PromiseLike<BotLogoutResult>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    // in the lazy module "tavrin.integrations.msteams"
    MSTeamsService: MSTeamsService;
    MSTeamsAuthenticateDialog: () => DialogHandle;
    MSTeamsTabConfigDialog: () => DialogHandle;
    MSTeamsConnectorConfigDialog: () => DialogHandle;
    MSTeamsBotLogoutDialog: () => DialogHandle;
  }
}
