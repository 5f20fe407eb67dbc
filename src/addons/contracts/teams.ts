import type { DialogHandle } from '../../ui/contracts';

export interface MSTeamsService {
  loadMSTeamsSDK(): angular.IPromise<any>;
  notifyAuthentication(): unknown;
  logoutBotUser(): angular.IPromise<any>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    MSTeamsService: MSTeamsService;

    // of the lazy module "tavrin.integrations.msteams"
    MSTeamsAuthenticateDialog: () => DialogHandle;
    MSTeamsTabConfigDialog: () => DialogHandle;
    MSTeamsConnectorConfigDialog: () => DialogHandle;
    MSTeamsBotLogoutDialog: () => DialogHandle;
  }
}
