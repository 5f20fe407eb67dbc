import type { UserSettings } from './records';

const hints = [
  'textfieldInfoDismissed',
  'listElementSettingsInfoDismissed',
  'workspaceOnboardingVideoDismissed',
  'themeOnboardingDismissed',
  'addElementExampleInDetailsViewDismissed',
  'taskAddonInfoDismissed',
  'userAssignmentsInfoDismissed',
  'userTagsInfoDismissed',
] as const satisfies readonly (keyof UserSettings)[];

/** The user settings that show all hints again. */
export const hintsShownAgain = Object.fromEntries(hints.map((hint) => [hint, false]));

/** The properties of a list that a change may contain. */
export const changeableKeysOfLists = [
  'name',
  'description',
  'iconClassNames',
  'iconColor',
  'iconBackgroundColor',
  'itemName',
  'itemNamePlural',
  'defaultViewModus',
  'settings',
] as const;
