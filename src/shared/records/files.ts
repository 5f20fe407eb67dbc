import type { CODES, ValueOf } from './codes';
import type { ShortId, Stamp, Uuid } from './scalars';

export interface FileRecord {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  /** null: a file of the user. */
  listId: number | null;
  workspaceId?: number | null;
  /** Files element for which it was uploaded; null: a file of the list itself. */
  elementId: number | null;
  fileName: string;
  mimetype: string;
  isImage: boolean;
  /** Bytes; null for a link. */
  size: number | null;
  /** Set: only a link, never fetched by the server. */
  provider: ValueOf<typeof CODES.fileProviders> | null;
  /** The URL of a link, or else of the file on the server. */
  fileUrl: string;
  /** Pixels and seconds. */
  metadata: { width?: number; height?: number; duration?: number };
  userDisplayName: string;
  created_at: Stamp;
  updated_at: Stamp;
  deprecated_at: Stamp | null;
}
