import type { DialogHandle } from '../../ui/contracts';

/** What Teams keeps for one tab or connector. */
export interface TeamsPageConfig {
  /** The id of the tab's list, or of the connector's webhook. */
  entityId?: number | string;
  contentUrl?: string;
  suggestedDisplayName?: string;
  configName?: string;
  /** The channel's incoming webhook; Teams sets it. */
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
  /** Once per page; a failure is final. */
  loadMSTeamsSDK(): PromiseLike<unknown>;
  getContext(): PromiseLike<TeamsContext>;
  getSettings(): PromiseLike<TeamsPageConfig | null | undefined>;
  /** Signs the page in with the token that the authentication window hands over. */
  authenticateUser(): PromiseLike<unknown>;
  /** In the authentication window: reports the error, or else the access token. */
  notifyAuthentication(error?: unknown, callbackUrl?: string): PromiseLike<unknown>;
  /** The provider is asked for the settings to store when the user saves. */
  registerSettingsProvider(provider: () => TeamsPageConfig | PromiseLike<TeamsPageConfig>): PromiseLike<unknown>;
  updateReadyState(isReady: boolean): PromiseLike<unknown>;
  getListTabContentUrl(parameters: { listShortId: string }): string;
  logoutBotUser(): PromiseLike<BotLogoutResult>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    // of the lazy module "tavrin.integrations.msteams"
    MSTeamsService: MSTeamsService;
    MSTeamsAuthenticateDialog: () => DialogHandle;
    MSTeamsTabConfigDialog: () => DialogHandle;
    MSTeamsConnectorConfigDialog: () => DialogHandle;
    MSTeamsBotLogoutDialog: () => DialogHandle;
  }
}
