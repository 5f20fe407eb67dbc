import type { Automation } from './automations';
import type { ActivityCreatedIn, ActivityType, CODES, ValueOf } from './codes';
import type { ApiError } from './common';
import type { ElementData } from './elements';
import type { Checklist } from './entries';
import type { FileRecord } from './files';
import type { Json, ShortId, Stamp, Uuid } from './scalars';

/** An entry in the change log, or a comment (type COMMENT). */
export interface Activity {
  id: number;
  uuid: Uuid;
  type: ActivityType;
  created_in: ActivityCreatedIn;
  created_at: Stamp;
  updated_at: Stamp;
  /** A deleted comment is kept, without its message and enrichments. */
  deprecated_at: Stamp | null;
  origin_created_at?: Stamp | null;
  message: string | null;
  /** The changed data. Its structure depends on the type. */
  changedData: ChangedData | null;
  /** The field that was changed. */
  changedDataElementId?: number | null;
  elementName?: string;
  elementData?: ElementData;
  isBulk?: boolean;
  /** Set for the change of one entry in a step that changed many. Only the history of the entry shows it. */
  isOneOfMany?: true;
  /** Set for the completion or reopening of a task that has also changed tasks below or above it. */
  hasToggledOthers?: true;
  bulk_rowcount?: number;
  /** The comment that this one replies to. */
  parentUUID: Uuid | null;
  enrichments: Enrichment[];
  reactions: Reaction[];
  receivers?: { userId: number; read_at: Stamp | null }[];
  organizationId?: number | null;
  workspaceId: number | null;
  workspaceShortId?: ShortId;
  workspaceName?: string;
  listId: number | null;
  listShortId?: ShortId;
  listName?: string;
  listEntryId: number | null;
  listEntryUUID: Uuid | null;
  listEntryShortId?: ShortId;
  listEntryDisplayString?: string;
  listEntryDeprecated_at?: Stamp | null;
  /** null if the activity was caused by originProvider. */
  userId: number | null;
  userDisplayname?: string;
  userFullname?: string;
  userEmail?: string;
  userUsername?: string;
  userInitials?: string;
  userImagelink?: string | null;
  userIsImagePreferred?: boolean;
  originProvider: string | null;
  originData?: { accessName?: string; automationUUID?: Uuid; automationName?: string } | null;
}

/** For UPDATED_AT, keyed by suffix or property. */
export interface ValueChange {
  valueFrom?: unknown;
  valueTo?: unknown;
  valueFromAsString?: string;
  valueToAsString?: string;
  valueFromAsStrings?: string[];
  valueToAsStrings?: string[];
  valueFromIsDone?: boolean;
  valueToIsDone?: boolean;
  bulkAction?: ValueOf<typeof CODES.bulkActions>;
}

export interface ChangedData {
  /** For CREATED_AT and DEPRECATED_AT of a moved or copied entry. */
  listFrom?: { shortId: ShortId; name: string };
  listTo?: { shortId: ShortId; name: string };
  listEntryFrom?: { isListEntryDeprecated: boolean };
  /** For accesses. */
  user?: { id?: number; fullname: string };
  group?: { name: string; isAllUsers: boolean };
  /** For checklists. */
  checklist?: { uuid: Uuid; name: string };
  checklistItem?: { text: string };
  checklistItemsFrom?: Checklist['items'];
  from?: { name?: string; text?: string };
  to?: { name?: string; text?: string };
  /** For organizations. */
  userDisplayname?: string;
  groupName?: string;
  subgroupName?: string;
  /** For automations. */
  automation?: Automation;
  updatedAutomation?: Automation;
  failedAction?: { uuid: Uuid; error: Partial<Pick<ApiError, 'message' | 'descriptionId' | 'descriptionValues'>> };
  /** For automation runs. Contains a key for each action that has run. */
  context?: { actions: Record<Uuid, Json> };
  /** For UPDATED_AT, contains a ValueChange per key. */
  [key: string]: unknown;
}

/** An attachment of a comment. */
export interface Enrichment {
  uuid: Uuid;
  type: ValueOf<typeof CODES.enrichmentTypes>;
  created_at: Stamp;
  /** For files. The client sends the id, and the response contains the record. */
  fileId?: number;
  file?: FileRecord;
  /** For links. The client only sends the URL. */
  data?: { url: string; metadata?: LinkMetadata };
  /** For entries. */
  listId?: number;
  listEntryUUID?: Uuid;
}

export interface Reaction {
  uuid: Uuid;
  emoji: string;
  userId: number;
}

/** A new comment as sent by the client. */
export interface NewComment {
  uuid: Uuid;
  message: string;
  created_at: Stamp;
  parentUUID?: Uuid | null;
  enrichments?: Enrichment[];
}

/** Newest first. */
export interface ActivityPage {
  activities: Activity[];
  thereAreMoreResults: boolean;
  total: number;
  /** Included on request: the comments that those on the page reply to. */
  parentActivitiesByUuid?: Record<Uuid, Activity | undefined>;
}

export interface LatestActivities {
  listIds: number[];
  byList: Record<number, Activity | null>;
  byWorkspace: Record<number, Activity | null>;
}

export interface LinkMetadata {
  title?: string;
  description?: string;
  image?: string;
}
