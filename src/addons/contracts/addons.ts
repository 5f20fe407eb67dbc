import type { Unsubscribe } from '../../binding/contracts';
import type { Addon as CatalogueEntry, listAddons, userAddons } from '../../shared/constants/addons';
import type { CurrentUser, List, ListElement, ListEntry } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

/** A feature that can be enabled for a user or a list. The record does not change when the add-on is enabled later. */
export interface Addon<Key extends string = string> extends CatalogueEntry<Key> {
  /** False for an add-on that is announced but has no settings yet. */
  available: boolean;
  enabled: boolean;
}

type ListAddonKey = (typeof listAddons)[keyof typeof listAddons]['key'];
type UserAddonKey = (typeof userAddons)[keyof typeof userAddons]['key'];
/** One type for each key, which tells the type of the add-on's settings. */
export type ListAddon = { [Key in ListAddonKey]: Addon<Key> }[ListAddonKey];
export type UserAddon = { [Key in UserAddonKey]: Addon<Key> }[UserAddonKey];

type AddonDialog = PromiseLike<DialogHandle> | null;

export interface TavrinAddonService {
  getUserAddon(id: string): UserAddon;
  /** Does not include two-factor authentication, which is part of the profile. */
  getUserAddons(): UserAddon[];
  getSettingsDialogForUserAddon(addon: UserAddon): AddonDialog;
  openSettingsForUserAddon(addon: UserAddon, containerKey?: string): PromiseLike<unknown>;
  /** Reports a failure itself. */
  disableUserAddon(user: CurrentUser | null, addon: UserAddon): PromiseLike<unknown>;
  getListAddon(list: List, id: string): ListAddon;
  getListAddons(list: List): ListAddon[];
  getSettingsDialogForListAddon(list: List, addon: ListAddon): AddonDialog;
  openSettingsForListAddon(list: List, addon: ListAddon, containerKey?: string): PromiseLike<unknown>;
  disableListAddon(list: List, addon: Pick<ListAddon, 'key'>): PromiseLike<unknown>;
  /** Returns the add-on of the calendar to which the list is connected. */
  getEnabledSynchronizationAddonForList(list: List | null | undefined): ListAddon | undefined;
  areRecentListsVisibleOnHomeScreen(): boolean;
  areRecentListsVisibleInNavigationBarListsMenu(): boolean;
}

type ListAddonDialog = (parameters: { list: List; addon: ListAddon }) => DialogHandle;

export interface TavrinColorfulEntriesService {
  /** Call the returned function to release the colours. */
  requestColorsForList(list: List): Unsubscribe;
  releaseColorsForList(list: List): void;
  getColorfulCategoryId(parameters: { list: List; listElements: readonly ListElement[]; listEntry: ListEntry }): number | null;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinAddonService: TavrinAddonService;
    /** Keeps the style sheet with a list's colours up to date until the returned function is called. */
    TavrinColorfulEntries: (parameters: { list: List }) => Unsubscribe;
    TavrinColorfulEntriesService: TavrinColorfulEntriesService;

    // in the lazy module "tavrin.dialogs"
    TavrinListAddonsDialog: (parameters: { list: List }) => DialogHandle;
    TavrinUserAddonsDialog: () => DialogHandle;
    TavrinThemesAddonDialog: ListAddonDialog;
    TavrinTaskAddonDialog: ListAddonDialog;
    ColorfulEntriesAddonDialog: ListAddonDialog;
    TavrinEmailsAddonDialog: ListAddonDialog;
    TavrinICalLinkAddonDialog: (parameters: { list: List }) => DialogHandle;
    TavrinDefaultUserAddonDialog: (parameters: { addon: Exclude<UserAddon, Addon<'twoFactorAuthentication'>> }) => DialogHandle;
    TavrinUserTagsAddonDialog: (parameters: { addon: Addon<'userTagsSettings'> }) => DialogHandle;
  }
}
