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
  /** Set: only a link, never fetched by the service. */
  provider: ValueOf<typeof CODES.fileProviders> | null;
  /** Address of a link; else the address at the service. */
  fileUrl: string;
  /** Pixels and seconds. */
  metadata: { width?: number; height?: number; duration?: number };
  userDisplayName: string;
  created_at: Stamp;
  updated_at: Stamp;
  deprecated_at: Stamp | null;
}
