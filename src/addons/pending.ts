import { ObservableValue } from '../binding/observableValue';
import type { Pending } from '../framework/standIns';

export default {
  TavrinAddonService: { meanwhile: 'There are no add-ons.' },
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
  MSTeamsService: { meanwhile: 'The page does not run inside a team chat.' },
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
