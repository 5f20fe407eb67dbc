import type {
  Access,
  AccessLimit,
  AppInstance,
  Email,
  List,
  ListElement,
  Organization,
  OrganizationDetails,
  OrganizationGroup,
  Stamp,
  User,
  UserAuthProvider,
  UserSettings,
  UserTag,
  Uuid,
  View,
  Workspace,
} from '../../src/shared/records';
import { failure } from '../http/errors';
import { type Table, table } from './database';

/** Tables that rights and push messages are derived from. Every other table is declared in the module that it belongs to. */

export interface StoredUser extends Omit<User, 'displayname' | 'email' | 'emailCount'> {
  settings: UserSettings;
  appInstances: AppInstance[];
  providers: UserAuthProvider[];
  passwordHash: string | null;
  /** The server generated the password, or nobody has set one yet. */
  isPasswordGenerated: boolean;
  apiKeyHash: string | null;
  sealedApiKey: string | null;
  /** Encrypted tokens for outside services, by service name. */
  sealedTokens: Record<string, string>;
  isSuperAdmin: boolean;
  timezone: string | null;
  backgroundId: number | null;
  terms_accepted_at: Stamp | null;
  privacy_policy_accepted_at: Stamp | null;
  wantsNewsletter: boolean;
  /** Set while the organization that manages the account has deactivated it. Nobody can use it then, but it keeps what it has. */
  deactivated_at?: Stamp | null;
  /** The account with which an invited person has signed up instead of this one. */
  successorId?: number;
  /** When the name, the picture or anything else that others see was last changed. */
  profile_updated_at?: Stamp;
  created_at: Stamp;
  updated_at: Stamp;
  deprecated_at: Stamp | null;
}

export interface StoredEmail extends Email {
  userId: number;
  /** The user who sent the newest invitation to this e-mail address. */
  invitedBy?: number | null;
}

export interface Session {
  id: number;
  /** The hash of the session token. */
  hash: string;
  userId: number | null;
  /** The password-protected access that the token opens. */
  accessId: number | null;
  /** The OAuth client that uses the session, until it expires. */
  clientId?: number | null;
  expires_at?: Stamp | null;
}

export interface StoredAccess extends Access {
  passwordHash?: string;
}

export type StoredOrganization = Omit<Organization, 'volumeDetails'> &
  Partial<Omit<OrganizationDetails, keyof Organization | 'scimSecret' | 'apps'>> & {
    sealedScimSecret?: string | null;
    frozen_at?: Stamp | null;
  };

export type StoredGroup = OrganizationGroup & { deprecated_at?: Stamp | null };

export const users = table<StoredUser>('users', {
  columns: ['uuid', 'shortId', 'username', 'apiKeyHash', 'organizationId', 'profile_updated_at'],
});
export const emails = table<StoredEmail & { uuid: string; shortId: string }>('emails', { columns: ['uuid', 'shortId', 'email', 'userId'] });
export const sessions = table<Session>('sessions', { columns: ['hash', 'userId', 'accessId', 'clientId', 'expires_at'] });
export const organizations = table<StoredOrganization>('organizations', { columns: ['uuid', 'shortId'] });
export const groups = table<StoredGroup>('groups', { columns: ['uuid', 'organizationId', 'deprecated_at'] });
export const accesses = table<StoredAccess>('accesses', {
  columns: ['uuid', 'userId', 'groupId', 'listId', 'workspaceId', 'organizationId', 'provider'],
  dated: ['listId', 'workspaceId'],
});
export const restrictions = table<AccessLimit>('restrictions', { columns: ['uuid', 'userId', 'groupId', 'listId'] });
export const workspaces = table<Omit<Workspace, 'lists'>>('workspaces', {
  columns: ['uuid', 'shortId', 'organizationId', 'deprecated_at'],
});
export const lists = table<List>('lists', { columns: ['uuid', 'shortId', 'workspaceId', 'deprecated_at', 'isPublic'] });
/** The fields of lists. */
export const elements = table<ListElement>('elements', {
  columns: ['uuid', 'shortId', 'listId', 'elementcategory', 'sortOrder', 'deprecated_at'],
  dated: ['listId'],
});
export const views = table<View>('views', {
  columns: ['uuid', 'shortId', 'listId', 'workspaceId', 'userId', 'deprecated_at'],
  dated: ['listId', 'workspaceId'],
});
/** What the gallery of templates offers: a public list, or all lists of a workspace. */
export const templates = table<{
  id: number;
  uuid: Uuid;
  name: string;
  description: string;
  categoryIds: number[];
  /** One of both. */
  listId: number | null;
  workspaceId: number | null;
}>('templates', { columns: ['uuid', 'listId', 'workspaceId'] });
export const userTags = table<UserTag & { userId: number }>('userTags', { columns: ['uuid', 'userId'] });

const MOST_SETTINGS = 500_000;

/** Requests of others read these records many times, with all that one person has put into the settings. */
function limitSettings<Row extends { id: number; settings?: object | null }>(limited: Table<Row>): void {
  const sizeOf = (record?: Row) => JSON.stringify(record?.settings ?? {}).length;
  limited.onWrite((record, before) => {
    const size = sizeOf(record);
    if (size > MOST_SETTINGS && size > sizeOf(before)) throw failure('API_VALIDATION_FAILED', 'The settings are too long.');
  });
}
limitSettings(users);
limitSettings(workspaces);
limitSettings(lists);
