import type { CODES, ValueOf } from './codes';
import type { ShortId, Stamp, Uuid } from './scalars';

export interface FileRecord {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  /** null for files of the user. */
  listId: number | null;
  workspaceId?: number | null;
  /** The file field that it was uploaded to. null for files of the list itself. */
  elementId: number | null;
  fileName: string;
  mimetype: string;
  isImage: boolean;
  /** In bytes. null for links. */
  size: number | null;
  /** Set for links. The server never downloads these files. */
  provider: ValueOf<typeof CODES.fileProviders> | null;
  /** The URL of the link, or of the file on the server. */
  fileUrl: string;
  /** In pixels and seconds. */
  metadata: { width?: number; height?: number; duration?: number };
  userDisplayName: string;
  created_at: Stamp;
  updated_at: Stamp;
  deprecated_at: Stamp | null;
}
