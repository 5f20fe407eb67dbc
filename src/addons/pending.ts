import type { Pending } from '../framework/standIns';

export default {
  MSTeamsService: {
    meanwhile: 'The page does not run inside a team chat.',
    make: ($injector) => ({
      loadMSTeamsSDK: () => $injector.get('$q').resolve(),
      notifyAuthentication() {},
      logoutBotUser: () => $injector.get('$q').reject(new Error('The page does not run inside a team chat.')),
    }),
  },
  MSTeamsAuthenticateDialog: { meanwhile: 'The page does not run inside a team chat.' },
  MSTeamsTabConfigDialog: { meanwhile: 'The page does not run inside a team chat.' },
  MSTeamsConnectorConfigDialog: { meanwhile: 'The page does not run inside a team chat.' },
  MSTeamsBotLogoutDialog: { meanwhile: 'The page does not run inside a team chat.' },
} satisfies Pending;
