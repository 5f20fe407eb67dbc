import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { ListEntry, TagAssignment, User, UserTag } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';

/** Manages the user's own tags, which can be added to entries of any list. */
export interface TavrinUserTagsService {
  /** Does not contain deleted tags. */
  tags$: ReadOnlyObservableValue<UserTag[]>;
  /** Returns the tags in the order set by the user. */
  getTags(): UserTag[];
  tagAssignments$: ReadOnlyObservableValue<TagAssignment[]>;
  getTagsForListEntry(entry: Partial<ListEntry> | null | undefined): UserTag[];
  onTagsChanged(callback: () => void): Unsubscribe;
  onTagAssignmentsChanged(callback: () => void): Unsubscribe;
  getSingleModeTag(): UserTag | undefined;
  getIconForAssignedTag(): string;
  getIconForUnassignedTag(): string;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinUserTagsService: TavrinUserTagsService;
    /** The tag that filters the view of tagged entries. */
    tavrinUserTagsFilterByTagId$: ObservableValue<number | null | undefined>;
    /** The user whose assigned entries are shown in the view of assignments. */
    tavrinAssignedToUserId$: ObservableValue<number | null | undefined>;

    // in the lazy module "tavrin.dialogs"
    UserTagsDialog: (parameters: {
      listEntry: ListEntry;
      showAddonOptionsButton?: boolean;
      onTagAssigned?: (tag: UserTag) => void;
    }) => DialogHandle;
    UserTagsFilterDialog: () => DialogHandle;
    UserAssignmentsFilterDialog: (parameters: {
      view?: ViewModel | null;
      suggestedUsers$?: ReadOnlyObservableValue<readonly User[] | null | undefined>;
    }) => DialogHandle;
  }
}
