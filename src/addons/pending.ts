import { ObservableValue } from '../binding/observableValue';
import type { Pending } from '../framework/standIns';
import { listAddons, userAddons } from '../shared/constants/addons';
import type { TavrinAddonService } from './contracts';

export default {
  TavrinAddonService: {
    meanwhile: 'Add-ons are on or off, and have no settings.',
    make: ($injector) => {
      const settingsOf = (key: string): any => $injector.get('AuthenticationService').getUserSettings()[key];
      return {
        getUserAddon(id) {
          const addon = Object.values(userAddons).find((candidate) => candidate.id === id)!;
          return { ...addon, enabled: Boolean(settingsOf(addon.key)) };
        },
        areRecentListsVisibleInNavigationBarListsMenu: () =>
          $injector.get('globals').appType !== 'fendra' || Boolean(settingsOf(userAddons.RECENT_LISTS.key)?.navigationBarListsMenu),
        getEnabledSynchronizationAddonForList: () => null,
        getSettingsDialogForUserAddon: () => $injector.get('TavrinUserAddonsDialog')(),
        areRecentListsVisibleOnHomeScreen: () => Boolean(settingsOf(userAddons.RECENT_LISTS.key)?.homeScreen),
        getListAddons: () => [],
        getListAddon: (_list, id) => ({
          ...Object.values(listAddons).find((candidate) => candidate.id === id)!,
          enabled: false,
          isToCome: true,
        }),
        openSettingsForListAddon: (list) => $injector.get('TavrinListAddonsDialog')({ list }).open(),
        openSettingsForUserAddon: () => $injector.get('TavrinUserAddonsDialog')().open(),
      } as Partial<TavrinAddonService> as TavrinAddonService;
    },
  },
  TavrinUserTagsService: {
    meanwhile: 'Entries have no tags of their users.',
    make: () => ({
      tagAssignments$: ObservableValue([]).readOnly(),
      getTagsForListEntry: () => [],
      onTagsChanged: () => () => {},
      onTagAssignmentsChanged: () => () => {},
      getSingleModeTag: () => undefined,
      getIconForAssignedTag: () => 'tvi tvi-favorites',
      getIconForUnassignedTag: () => 'tvi tvi-favorites-o',
    }),
  },
  TavrinColorfulEntriesService: {
    meanwhile: 'Entries are not coloured by their category.',
    make: () => ({ requestColorsForList: () => () => {}, getColorfulCategoryId: () => null }),
  },
  MSTeamsService: {
    meanwhile: 'The page does not run inside a team chat.',
    make: ($injector) => ({
      loadMSTeamsSDK: () => $injector.get('$q').resolve(),
      notifyAuthentication() {},
      logoutBotUser: () => $injector.get('$q').reject(new Error('The page does not run inside a team chat.')),
    }),
  },
  TavrinListAddonsDialog: { meanwhile: 'There are no add-ons.' },
  TavrinUserAddonsDialog: { meanwhile: 'There are no add-ons.' },
  UserTagsDialog: { meanwhile: 'Entries have no tags of their users.' },
  UninstallAppDialog: { meanwhile: 'Editions are not removed.' },
  TavrinAppSelectDialog: { meanwhile: 'The edition is not switched.' },
  MSTeamsAuthenticateDialog: { meanwhile: 'The page does not run inside a team chat.' },
  MSTeamsTabConfigDialog: { meanwhile: 'The page does not run inside a team chat.' },
  MSTeamsConnectorConfigDialog: { meanwhile: 'The page does not run inside a team chat.' },
  MSTeamsBotLogoutDialog: { meanwhile: 'The page does not run inside a team chat.' },
} satisfies Pending;
