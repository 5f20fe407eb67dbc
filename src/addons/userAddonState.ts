/*
 * Tells whether a user add-on is enabled and where recent lists are shown. The settings are read
 * again on each call, so the answers follow changes made after `readUserAddons` has run.
 */
import type { Injectables } from '../framework/injectables';
import { userAddons } from '../shared/constants/addons';
import { validateParameters } from '../shared/utils/validateParameters';
import type { UserAddon } from './contracts';

/** Returns the state of the user's add-ons that the first screen needs. */
export function readUserAddons(AuthenticationService: Injectables['AuthenticationService'], appType: string) {
  const recentLists = () => AuthenticationService.getUserSettings()[userAddons.RECENT_LISTS.key];
  return {
    getUserAddon(id: string): UserAddon {
      const settings = AuthenticationService.getUserSettings();
      validateParameters({ settings, id }, { settings: { type: 'object' }, id: { type: 'string' } });
      const entry = Object.values(userAddons).find((candidate) => candidate.id === id);
      if (!entry) throw new Error('User add-on not supported');
      // Two-factor authentication is read from the current user. For the others a setting counts
      // unless it is null or undefined, so a stored `false` also means enabled.
      const enabled =
        entry.key === userAddons.TWO_FACTOR_AUTHENTICATION.key
          ? AuthenticationService.currentUser?.isTwoFactorAuthenticationEnabled === true
          : (settings[entry.key] ?? null) !== null;
      return { available: true, enabled, ...entry };
    },
    areRecentListsVisibleOnHomeScreen: () => Boolean(recentLists()?.homeScreen),
    // App types other than "fendra" get true whatever the setting says.
    areRecentListsVisibleInNavigationBarListsMenu: () => appType !== 'fendra' || Boolean(recentLists()?.navigationBarListsMenu),
  };
}
