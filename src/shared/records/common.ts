import type { ResourceType } from './codes';
import type { AppType, Stamp, Uuid } from './scalars';

export type DescriptionValues = Readonly<Record<string, string | number>>;

/** The body of all error responses is `{ error: ApiError }`. */
export interface ApiError {
  /** For example "C2" or "UNAUTHENTICATED". The client only compares this value. */
  code: string;
  statusCode: number;
  name: string;
  message: string;
  description: string;
  /** The id of the text that translates `description`, where it says more than the general words for the code. */
  descriptionId?: string;
  descriptionValues?: DescriptionValues;
}

/** A tag that an edition sets on a workspace, list, field, category, background or view. */
export interface ResourceTag {
  appType: AppType;
  tag: string;
  /** True if this edition owns the resource. */
  isOwner?: boolean;
}

/** A tag to add or remove. appType defaults to the edition in the header tavrin-app-type. */
export interface ResourceTagChange {
  resourceType: ResourceType;
  tag: string;
  appType?: AppType;
  workspaceId?: number;
  listId?: number;
  /** For LIST_ELEMENT and CATEGORY. */
  elementId?: number;
  /** For CATEGORY. */
  categoryId?: number;
}

/** The last item of a response. The next request continues after it. */
export interface Watermark {
  id: number;
  updated_at: Stamp;
}

/** The new paths of entries in which nothing else has changed. */
export interface NewPaths {
  key: `${Uuid}_path`;
  updated_at: Stamp;
  paths: Record<Uuid, string>;
}

export interface Timestamps {
  created_at: Stamp;
  updated_at: Stamp;
  /** Set if the record is archived. It can be restored. */
  deprecated_at: Stamp | null;
}
