import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { ListEntry, TagAssignment, User, UserTag } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';

/** The user's own tags on entries of any list. */
export interface TavrinUserTagsService {
  /** Without deleted tags. */
  tags$: ReadOnlyObservableValue<UserTag[]>;
  /** In the user's order. */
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
    /** The tag by which the view of tagged entries is filtered. */
    tavrinUserTagsFilterByTagId$: ObservableValue<number | null | undefined>;
    /** The user whose assigned entries the view of assignments shows. */
    tavrinAssignedToUserId$: ObservableValue<number | null | undefined>;

    // of the lazy module "tavrin.dialogs"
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
