import type { Unsubscribe } from '../../binding/contracts';
import type { List, ListElement, ListEntry } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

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
  openSettingsForListAddon(list: List, addon: Addon): PromiseLike<unknown>;
  getSettingsDialogForListAddon(list: List, addon: Addon): DialogHandle | PromiseLike<DialogHandle> | null | undefined;
  /** The list's connected calendar. */
  getEnabledSynchronizationAddonForList(list: List): Addon | null | undefined;
  areRecentListsVisibleOnHomeScreen(): boolean;
  areRecentListsVisibleInNavigationBarListsMenu(): boolean;
}

export interface TavrinColorfulEntriesService {
  /** Give the colours back with the returned function. */
  requestColorsForList(list: List): Unsubscribe;
  getColorfulCategoryId(parameters: { list: List; listElements: readonly ListElement[]; listEntry: ListEntry }): number | null;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinAddonService: TavrinAddonService;
    TavrinColorfulEntriesService: TavrinColorfulEntriesService;

    // of the lazy module "tavrin.dialogs"
    TavrinListAddonsDialog: (parameters: { list: List }) => DialogHandle;
    TavrinUserAddonsDialog: () => DialogHandle;
  }
}
