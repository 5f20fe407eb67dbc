import type { Injectables } from '../framework/injectables';
import { userAddons } from '../shared/constants/addons';
import { validateParameters } from '../shared/utils/validateParameters';
import type { Addon } from './contracts';

export interface RecentListsSettings {
  navigationBarListsMenu?: boolean;
  homeScreen?: boolean;
}

/** Returns the state of the user's add-ons that the first screen needs. */
export function readUserAddons(AuthenticationService: Injectables['AuthenticationService'], appType: string) {
  const recentLists = () => AuthenticationService.getUserSettings()[userAddons.RECENT_LISTS.key] as RecentListsSettings | null | undefined;
  return {
    getUserAddon(id: string): Addon {
      const settings = AuthenticationService.getUserSettings();
      validateParameters({ settings, id }, { settings: { type: 'object' }, id: { type: 'string' } });
      const entry = Object.values(userAddons).find((candidate) => candidate.id === id);
      if (!entry) throw new Error('User add-on not supported');
      const enabled =
        entry === userAddons.TWO_FACTOR_AUTHENTICATION
          ? AuthenticationService.currentUser?.isTwoFactorAuthenticationEnabled === true
          : (settings[entry.key] ?? null) !== null;
      return { available: true, enabled, ...entry };
    },
    areRecentListsVisibleOnHomeScreen: () => Boolean(recentLists()?.homeScreen),
    areRecentListsVisibleInNavigationBarListsMenu: () => appType !== 'fendra' || Boolean(recentLists()?.navigationBarListsMenu),
  };
}
