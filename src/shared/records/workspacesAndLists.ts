import type { ListRoleId, ListVisibility, ViewType } from './codes';
import type { ResourceTag, Timestamps } from './common';
import type { Json, ShortId, Stamp, Uuid } from './scalars';

export interface Workspace extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  name: string;
  description: string | null;
  iconClassNames: string | null;
  iconColor: string | null;
  iconBackgroundColor: string | null;
  imageId: number | null;
  coverImageId: number | null;
  /** The organization that pays for the workspace. */
  organizationId: number | null;
  /** The owner. */
  created_by: number;
  settings: Record<string, unknown>;
  /** Data that an edition keeps with the workspace. */
  appData?: Json;
  resourceTags: ResourceTag[];
  /** Ordered by sortOrder; left out where it says nothing new. */
  lists?: List[];
}

export type WorkspaceWithLists = Workspace & { lists: List[] };

/** Written by the server when a calendar is connected. */
export interface CalendarSyncSettings {
  provider: string;
  profileId: string;
  profileName: string;
  calendarId: string;
  calendarName: string;
  calendarLink: string;
  titleElementId?: number;
  dateElementId?: number;
  descriptionElementId?: number | null;
}

/** Keys of add-ons hold their record, or null when off. */
export interface ListSettings {
  /** Entries are made by filling this form view. */
  createEntriesUsingFormViewUUID?: Uuid | null;
  /** false: a task's subentries do not follow its state. */
  autoCheckSubentries?: boolean;
  searchEngineOptimization?: boolean | Json;
  calendarSync?: CalendarSyncSettings | null;
  iCalLink?: { hash: string; summaryElementId?: number; dateElementId?: number; descriptionElementId?: number } | null;
  /** elementIds: mail field -> element, -1 for none. */
  emails?: { hash: string; position: 'top' | 'bottom'; elementIds: Record<string, number> } | null;
  colorfulEntries?: { categoriesElementUuid: Uuid } | null;
  [key: string]: unknown;
}

export interface List extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  workspaceId: number;
  name: string;
  description: string | null;
  iconClassNames: string | null;
  iconColor: string | null;
  iconBackgroundColor: string | null;
  /** The list's own word for an entry. */
  itemName: string | null;
  itemNamePlural: string | null;
  /** View type of the first view. */
  defaultViewModus: ViewType;
  settings: ListSettings;
  visibility: ListVisibility;
  isPublic: boolean;
  /** The grant to everybody; null unless isPublic. */
  publicAccess: { provider: 'PUBLIC'; roleId: ListRoleId } | null;
  /** True while an import or copy still fills the list. */
  isBuilding: boolean;
  /** 1 to n within the workspace. */
  sortOrder: number;
  backgroundId: number | null;
  imageId: number | null;
  coverImageId: number | null;
  resourceTags: ResourceTag[];
  /** The owner. */
  created_by: number;
}

export interface ListStatistics {
  entriesTotal: number;
  userListAccesses: number;
  groupListAccesses: number;
  lastActivityCreatedAt: Stamp | null;
}

/** Newest change per kind. null: nothing to download. Every key is always sent. */
export interface ListTimestamps {
  listEntries: Stamp | null;
  listElements: Stamp | null;
  categorySortOrders: Stamp | null;
  views: Stamp | null;
  filters: Stamp | null;
  recurrenceRules: Stamp | null;
  deletedListEntries: Stamp | null;
  activities: Stamp | null;
  comments: Stamp | null;
  listAccesses: Stamp | null;
  listEntryCount: number;
  /** Constant; a change makes every client download the list anew. */
  syncId: string;
}

export interface WorkspaceTimestamps {
  activities: Stamp | null;
  comments: Stamp | null;
  accesses: Stamp | null;
  views: Stamp | null;
}

export interface Delta<T> {
  created: T[];
  updated: T[];
  deprecated: T[];
}
