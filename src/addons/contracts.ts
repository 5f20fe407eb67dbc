/** The door of add-ons and integrations: what other areas may use. */
import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../binding/contracts';
import type { List, ListElement, ListEntry, TagAssignment, UserTag } from '../shared/records';
import type { DialogHandle } from '../ui/contracts';

/** Something that a user or a list can switch on. */
export interface Addon {
  id: string;
  name: string;
  iconClassNames: string;
  /** The settings key that holds its settings. */
  key: string;
  enabled: boolean;
  [more: string]: any;
}

export interface TavrinAddonService {
  getUserAddon(id: string): Addon;
  openSettingsForUserAddon(addon: Addon): unknown;
  getSettingsDialogForUserAddon(addon: Addon): DialogHandle | PromiseLike<DialogHandle> | null | undefined;
  getListAddons(list: List): Addon[];
  getListAddon(list: List, id: string): Addon;
  openSettingsForListAddon(list: List, addon: Addon): unknown;
  getSettingsDialogForListAddon(list: List, addon: Addon): DialogHandle | PromiseLike<DialogHandle> | null | undefined;
  /** The list's connected calendar. */
  getEnabledSynchronizationAddonForList(list: List): Addon | null | undefined;
  areRecentListsVisibleOnHomeScreen(): boolean;
  areRecentListsVisibleInNavigationBarListsMenu(): boolean;
}

/** The user's own tags on entries of any list. */
export interface TavrinUserTagsService {
  tagAssignments$: ReadOnlyObservableValue<TagAssignment[]>;
  getTagsForListEntry(entry: Partial<ListEntry> | null | undefined): UserTag[];
  onTagsChanged(callback: () => void): Unsubscribe;
  onTagAssignmentsChanged(callback: () => void): Unsubscribe;
  getSingleModeTag(): UserTag | undefined;
  getIconForAssignedTag(): string;
  getIconForUnassignedTag(): string;
}

export interface TavrinColorfulEntriesService {
  /** Give the colours back with the returned function. */
  requestColorsForList(list: List): Unsubscribe;
  getColorfulCategoryId(parameters: { list: List; listElements: readonly ListElement[]; listEntry: ListEntry }): number | null;
}

export interface MSTeamsService {
  loadMSTeamsSDK(): angular.IPromise<any>;
  notifyAuthentication(): unknown;
  logoutBotUser(): angular.IPromise<any>;
}

declare module '../framework/injectables' {
  interface Injectables {
    TavrinAddonService: TavrinAddonService;
    TavrinUserTagsService: TavrinUserTagsService;
    TavrinColorfulEntriesService: TavrinColorfulEntriesService;
    MSTeamsService: MSTeamsService;
    /** The tag by which the view of tagged entries is filtered. */
    tavrinUserTagsFilterByTagId$: ObservableValue<number | null | undefined>;
    /** The user whose assigned entries the view of assignments shows. */
    tavrinAssignedToUserId$: ObservableValue<number | null | undefined>;

    // of the lazy module "tavrin.dialogs"
    TavrinListAddonsDialog: (parameters: { list: List }) => DialogHandle;
    TavrinUserAddonsDialog: () => DialogHandle;
    UserTagsDialog: (parameters: { listEntry: ListEntry; showAddonOptionsButton?: boolean }) => DialogHandle;
    UninstallAppDialog: () => DialogHandle;
    TavrinAppSelectDialog: () => DialogHandle;

    // of the lazy module "tavrin.integrations.msteams"
    MSTeamsAuthenticateDialog: () => DialogHandle;
    MSTeamsTabConfigDialog: () => DialogHandle;
    MSTeamsConnectorConfigDialog: () => DialogHandle;
    MSTeamsBotLogoutDialog: () => DialogHandle;
  }
}
