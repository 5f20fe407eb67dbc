import { CODES } from '../records';

export interface Addon<Key extends string = string> {
  readonly id: string;
  /** The key of the add-on's data in the settings. */
  readonly key: Key;
  /** Translation ids. */
  readonly name: string;
  readonly description: string;
  readonly iconClassNames: string;
  /** The CSS classes of the coloured box around the icon. */
  readonly iconContainerClassNames: string;
}

const addon = <Key extends string>(scope: 'LIST' | 'USER', name: string, key: Key, icon: string): Addon<Key> => {
  const id = name.toLowerCase().replaceAll('_', '-');
  return {
    id,
    key,
    name: `${scope}_ADDONS.${name}.NAME`,
    description: `${scope}_ADDONS.${name}.DESCRIPTION`,
    iconClassNames: `tvi tvi-${icon}`,
    iconContainerClassNames: `tavrin-addon-icon tavrin-addon-icon--${id}`,
  };
};

export const listAddons = {
  TASKS: addon('LIST', 'TASKS', 'tasks', 'to-do2'),
  THEMES: addon('LIST', 'THEMES', 'themes', 'theme-o'),
  COLORFUL_ENTRIES: addon('LIST', 'COLORFUL_ENTRIES', 'colorfulEntries', 'labels'),
  EMAILS: addon('LIST', 'EMAILS', 'emails', 'mail'),
  ICAL_LINK: addon('LIST', 'ICAL_LINK', 'iCalLink', 'link'),
  CALENDAR_SYNC: addon('LIST', 'CALENDAR_SYNC', 'calendarSync', 'updated'),
};

export const userAddons = {
  USER_TAGS: addon('USER', 'USER_TAGS', 'userTagsSettings', 'favorites-o'),
  USER_ASSIGNMENTS: addon('USER', 'USER_ASSIGNMENTS', 'assignmentsViewSettings', 'members-o'),
  USER_CALENDAR: addon('USER', 'USER_CALENDAR', 'userCalendarSettings', 'calendar'),
  USER_FILES: addon('USER', 'USER_FILES', 'userFilesSettings', 'files'),
  RECENT_LISTS: addon('USER', 'RECENT_LISTS', 'recentListsSettings', 'folder-open-recent'),
  /** This add-on has no settings of its own. The user record says whether it is enabled. */
  TWO_FACTOR_AUTHENTICATION: addon('USER', 'TWO_FACTOR_AUTHENTICATION', 'twoFactorAuthentication', 'private'),
};

/** Parts of an incoming e-mail that can be mapped to fields. */
export const emailFields = CODES.emailFields;

/** The hosts that receive e-mails for lists, by environment. */
export const listEmailHosts = {
  development: 'lists.localhost',
  staging: 'lists.staging.tavrin.example',
  production: 'lists.tavrin.example',
} as const;
