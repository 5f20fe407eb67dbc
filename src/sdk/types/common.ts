/** Types that are used by all parts of the SDK. */
import type { Uuid } from '../../shared/records';

export type Unsubscribe = () => void;
/** The identifiers of all kinds of resources. `IdentifiersOf` contains those of one kind. */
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
