import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { ListEntry, TagAssignment, UserTag } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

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

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinUserTagsService: TavrinUserTagsService;
    /** The tag by which the view of tagged entries is filtered. */
    tavrinUserTagsFilterByTagId$: ObservableValue<number | null | undefined>;
    /** The user whose assigned entries the view of assignments shows. */
    tavrinAssignedToUserId$: ObservableValue<number | null | undefined>;

    // of the lazy module "tavrin.dialogs"
    UserTagsDialog: (parameters: { listEntry: ListEntry; showAddonOptionsButton?: boolean }) => DialogHandle;
  }
}
