import type { ResourceType } from './codes';
import type { AppType, Stamp, Uuid } from './scalars';

/** Body of every failure: `{ error: ApiError }`. */
export interface ApiError {
  /** "C2", "A9", "UNAUTHENTICATED" ...: what the client compares. */
  code: string;
  statusCode: number;
  name: string;
  message: string;
  description: string;
}

/** An edition's mark on a workspace, list, element, category, background or view. */
export interface ResourceTag {
  appType: AppType;
  tag: string;
  /** True on the tag of the edition that owns the resource. */
  isOwner?: boolean;
}

/** A tag to add or remove. Without appType: the edition of the request's tavrin-app-type header. */
export interface ResourceTagChange {
  resourceType: ResourceType;
  tag: string;
  appType?: AppType;
  workspaceId?: number;
  listId?: number;
  /** LIST_ELEMENT and CATEGORY. */
  elementId?: number;
  /** CATEGORY. */
  categoryId?: number;
}

/** The newest item in a response; the next request starts strictly after it. */
export interface Watermark {
  id: number;
  updated_at: Stamp;
}

/** New tree paths of entries that have not changed otherwise. */
export interface NewPaths {
  key: `${Uuid}_path`;
  updated_at: Stamp;
  paths: Record<Uuid, string>;
}

export interface Timestamps {
  created_at: Stamp;
  updated_at: Stamp;
  /** Set: removed, can be restored. */
  deprecated_at: Stamp | null;
}
