import type { CODES, ValueOf } from './codes';
import type { ResourceTag } from './common';
import type { ShortId, Uuid } from './scalars';
import type { List, Workspace } from './workspacesAndLists';

export interface Background {
  id: number;
  type: ValueOf<typeof CODES.backgroundTypes>;
  theme: ValueOf<typeof CODES.backgroundThemes>;
  style: ValueOf<typeof CODES.backgroundStyles> | null;
  colorHex: string | null;
  /** Short id of the image. */
  fileId: ShortId | null;
  previewFileShortId: ShortId | null;
  role?: ValueOf<typeof CODES.backgroundRoles> | null;
  /** The tags "visible", "light-default" and "dark-default" of each edition. */
  resourceTags: ResourceTag[];
}

/** Contains either listToClone or workspaceToClone. */
export interface GalleryTemplate {
  id: number;
  uuid: Uuid;
  name: string;
  description: string;
  categoryUUIDReferences: Uuid[];
  listToClone?: Pick<List, 'id' | 'shortId' | 'name'> | null;
  workspaceToClone?: Pick<Workspace, 'id'> | null;
}

export interface GalleryCategory {
  id: number;
  uuid: Uuid;
  title: string;
  /** File ids. The first file is the image. */
  icon: number[];
  /** The list that contains the image. */
  listId: number;
  /** In display order. */
  templateUUIDReferences: Uuid[];
}

export interface Gallery {
  templates: GalleryTemplate[];
  categoryDetails: GalleryCategory[];
  /** Only shown to operators. */
  templateErrors: string[];
}
