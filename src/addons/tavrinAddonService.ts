/*
 * Tells which add-ons a list or a user can have and whether a list has them enabled, and opens or
 * disables them. The state of user add-ons comes from readUserAddons and is merged into the
 * service, while that of list add-ons is worked out from the list passed in. Dialogs are chosen by
 * id for lists and by key for users, and both ways of opening them end in open. Disabling writes
 * null, except for the calendar sync, which its own service disconnects.
 */
import { startAttempt } from '../binding/failureToast';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { listAddons, userAddons } from '../shared/constants/addons';
import type { List } from '../shared/records';
import { isTaskList } from '../shared/utils/entries/taskLists';
import type { DialogHandle, DialogOptions } from '../ui/contracts';
import type { ListAddon, TavrinAddonService, UserAddon } from './contracts';
import { readUserAddons } from './userAddonState';

const { THEMES, TASKS, CALENDAR_SYNC, ICAL_LINK, COLORFUL_ENTRIES, EMAILS } = listAddons;
const { RECENT_LISTS, USER_CALENDAR, USER_TAGS, USER_ASSIGNMENTS, USER_FILES, TWO_FACTOR_AUTHENTICATION } = userAddons;

/** In the order of the overview. Each add-on has the flag with which an edition enables it. */
const offers = [
  [THEMES, 'supportsListAddon.themes'],
  [TASKS, 'supportsListAddon.tasks'],
  [CALENDAR_SYNC, 'supportsListAddon.calendarSync'],
  [ICAL_LINK, 'supportsListAddon.iCalLink'],
  [COLORFUL_ENTRIES, 'supportsListAddon.colorfulEntries'],
  [EMAILS, 'supportsListAddon.emailToList'],
] as const;

/**
 * 0, false and an empty string count as set; only null and undefined mean off.
 */
const isSet = (value: unknown) => value !== null && value !== undefined;

module('tavrin.addons').factory(
  'TavrinAddonService',
  inject(
    ['$injector', '$q', 'appConfig', 'AuthenticationService', 'globals', 'tavrinLazyLoad', 'TavrinStore'],
    ($injector, $q, appConfig, AuthenticationService, { appType }, { load, makeDialog }, TavrinStore): TavrinAddonService => {
      const userState = readUserAddons(AuthenticationService, appType);

      // Keyed by add-on id. getListAddon also takes an entry here as the sign that the add-on is
      // available.
      const listDialogs: Record<string, (parameters: { list: List; addon: ListAddon }) => PromiseLike<DialogHandle>> = {
        [THEMES.id]: makeDialog('tavrin.dialogs', 'TavrinThemesAddonDialog'),
        [TASKS.id]: makeDialog('tavrin.dialogs', 'TavrinTaskAddonDialog'),
        // The enabled flag was worked out when the add-on object was made, and it decides between
        // the settings and the choice of a provider.
        [CALENDAR_SYNC.id]: ({ list, addon }) =>
          addon.enabled
            ? makeDialog('tavrin.dialogs', 'CalendarSyncAddonSettingsDialog')({ list, addon })
            : makeDialog('tavrin.dialogs', 'CalendarSyncSelectProviderDialog')({ list }),
        [ICAL_LINK.id]: makeDialog('tavrin.dialogs', 'TavrinICalLinkAddonDialog'),
        [COLORFUL_ENTRIES.id]: makeDialog('tavrin.dialogs', 'ColorfulEntriesAddonDialog'),
        [EMAILS.id]: makeDialog('tavrin.dialogs', 'TavrinEmailsAddonDialog'),
      };

      // There are three sources: the background for themes, isTaskList for tasks and the list's
      // settings for the others. A setting of {} is on, one of null is off.
      function isEnabled(list: List, { key }: Pick<ListAddon, 'key'>) {
        if (key === THEMES.key) return isSet(list.backgroundId);
        return key === TASKS.key ? isTaskList({ list, appType }) : isSet(list.settings?.[key]);
      }

      function getListAddon(list: List, id: string): ListAddon {
        if (!list) throw new Error('TavrinAddonService.getListAddon: list is required');
        const entry = Object.values(listAddons).find((candidate) => candidate.id === id);
        if (!entry) throw new Error('List add-on not supported');
        // The entry is spread last, so a field of its own called available or enabled would win
        // over the computed one.
        return { available: id in listDialogs, enabled: isEnabled(list, entry), ...entry };
      }

      // Returns null for an unavailable add-on. The open helper turns that into a rejection; other
      // callers have to check for it.
      function getSettingsDialogForListAddon(list: List, addon: ListAddon) {
        if (addon.available) return listDialogs[addon.id]({ list, addon });
        console.log('Nice try but this addon is not available, yet.');
        return null;
      }

      function getSettingsDialogForUserAddon(addon: UserAddon) {
        if (addon.key === TWO_FACTOR_AUTHENTICATION.key) return makeDialog('tavrin.dialogs', 'TwoFactorAuthenticationDialog')();
        if (addon.key === USER_TAGS.key) return makeDialog('tavrin.dialogs', 'TavrinUserTagsAddonDialog')({ addon });
        // Add-ons without a dialog of their own end here.
        return makeDialog('tavrin.dialogs', 'TavrinDefaultUserAddonDialog')({ addon });
      }

      const open = (dialog: PromiseLike<DialogHandle> | null, options: DialogOptions) =>
        dialog ? dialog.then((handle) => handle.open(options)) : $q.reject(new Error('This addon does not seem to have any settings.'));

      return {
        ...userState,
        // The order here is the order of the result. TWO_FACTOR_AUTHENTICATION is not in it,
        // though getSettingsDialogForUserAddon has a dialog for it.
        getUserAddons: () =>
          [RECENT_LISTS, USER_CALENDAR, USER_TAGS, USER_ASSIGNMENTS, USER_FILES].map(({ id }) => userState.getUserAddon(id)),
        getSettingsDialogForUserAddon,
        openSettingsForUserAddon: (addon, containerKey) => open(getSettingsDialogForUserAddon(addon), { containerKey }),
        // use null, because a missing key would get the edition's default again
        disableUserAddon(_user, { key }) {
          const tellFailure = startAttempt($injector, { textId: 'ADD_ONS.ERRORS.DISABLE_FAILED' });
          // The failure is told to the user here and then consumed, so a failed update does not
          // reject the returned promise.
          return AuthenticationService.updateUserSettings({ [key]: null }).catch(() => tellFailure());
        },

        getListAddon,
        // Filtering keeps the order of offers: if only the flags of TASKS and EMAILS are set, the
        // result is these two in that order.
        getListAddons: (list) => offers.filter(([, flag]) => appConfig.get(flag)).map(([{ id }]) => getListAddon(list, id)),
        getSettingsDialogForListAddon,
        openSettingsForListAddon: (list, addon, containerKey) =>
          open(getSettingsDialogForListAddon(list, addon), { containerKey, listId: list.id }),
        disableListAddon(list, { key }) {
          if (key === CALENDAR_SYNC.key) {
            return load('tavrin.dialogs', ['TavrinCalendarSyncAddonService']).then(({ TavrinCalendarSyncAddonService }) =>
              TavrinCalendarSyncAddonService.disconnectCalendarFromList({ listAllId: list.id }),
            );
          }
          const model = TavrinStore.list({ id: list.id });
          // The theme is a field of the list and not one of its settings, so it has its own
          // update.
          return TavrinStore.dispatch(
            key === THEMES.key ? model.updateBackground({ backgroundId: null }) : model.update({ settings: { [key]: null } }),
          );
        },
        // The list is checked first, because isEnabled reads its fields and getListAddon throws
        // without one.
        getEnabledSynchronizationAddonForList: (list) =>
          list && isEnabled(list, CALENDAR_SYNC) ? getListAddon(list, CALENDAR_SYNC.id) : undefined,
      };
    },
  ),
);
