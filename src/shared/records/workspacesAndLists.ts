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
  /** Data that editions store with the workspace. */
  appData?: Json;
  resourceTags: ResourceTag[];
  /** Ordered by sortOrder. Missing in responses that do not change the lists. */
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

/** What lets a calendar or a mail server use the list without signing in. */
export interface LinkSecret {
  /** Each member gets another one from the server. */
  hash: string;
  /** Only on the server: the users to whom the stored hash belongs. */
  userIds?: number[];
}

/** The keys of add-ons contain their settings, or null if they are disabled. */
export interface ListSettings {
  /** New entries are created with this form. */
  createEntriesUsingFormViewUUID?: Uuid | null;
  /** If false, completing a task does not complete its subentries. */
  autoCheckSubentries?: boolean;
  searchEngineOptimization?: boolean | Json;
  calendarSync?: CalendarSyncSettings | null;
  iCalLink?: (LinkSecret & { summaryElementId?: number; dateElementId?: number; descriptionElementId?: number }) | null;
  /** elementIds maps the parts of an e-mail to fields, or to -1 for none. */
  emails?: (LinkSecret & { position: 'top' | 'bottom'; elementIds: Record<string, number> }) | null;
  colorfulEntries?: { categoriesElementUuid: Uuid } | null;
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
  /** The name that the list uses for its entries. */
  itemName: string | null;
  itemNamePlural: string | null;
  /** View type of the first view. */
  defaultViewModus: ViewType;
  settings: ListSettings;
  visibility: ListVisibility;
  isPublic: boolean;
  /** The access of all visitors. Null unless isPublic is set. */
  publicAccess: { provider: 'PUBLIC'; roleId: ListRoleId } | null;
  /** True while an import or a copy is adding entries. */
  isBuilding: boolean;
  /** Starts at 1 in each workspace. */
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

/** The time of the latest change for each kind of data. null means that there is nothing to download. All keys are always included. */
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
  /** If this value changes, all clients download the list again. */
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
