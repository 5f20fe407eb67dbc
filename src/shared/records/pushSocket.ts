import type { Uuid } from './scalars';
import type { User } from './users';

/** Sent from the server to the client. */
export interface PushMessage {
  messagetype: 'push' | 'sync' | 'broadcast' | 'error' | 'connection' | 'heartbeat';
  /** Only in the message `connection`: the id for the header tavrin-spark-id. */
  id?: string;
  modelName?: string;
  action?: 'create' | 'update' | 'delete' | 'activate';
  data?: unknown;
  /** The author of the change. */
  user?: User;
  listIdentifier?: number;
  workspaceIdentifier?: number;
  organizationId?: number;
  workspaceId?: number;
  listId?: number;
  listEntryUuid?: Uuid;
  error?: unknown;
}

/** Sent from the client to the server. */
export interface RoomsMessage {
  messagetype: 'rooms';
  action: 'join' | 'leave';
  rooms: string[];
  /** null for visitors. */
  accessToken: string | null;
  /** The short ids of the published lists that the client has opened by their links. */
  links?: string[];
}
