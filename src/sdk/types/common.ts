/** Types that every part of the SDK uses. */
import type { Uuid } from '../../shared/records';

export type Unsubscribe = () => void;
/** What names a resource of any kind. `IdentifiersOf` says which of them one kind has. */
export interface Identifiers {
  id?: number;
  uuid?: Uuid;
  listId?: number;
  workspaceId?: number;
  organizationId?: number;
  elementId?: number;
  listEntryId?: number;
  listEntryUuid?: Uuid;
  resourceType?: string;
  resourceId?: number;
}
