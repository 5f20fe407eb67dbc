import type { Access, AccessLimit } from './accesses';
import type { OrganizationRoleId } from './codes';
import type { AppType, Json, ShortId, Stamp, Uuid } from './scalars';
import type { AppInstance, Email, User } from './users';
import type { List, Workspace } from './workspacesAndLists';

export interface OrganizationSettings {
  /** false prevents the installation. Missing editions can be installed. */
  installableApps?: Partial<Record<AppType, boolean>>;
  hideAppSelector?: boolean;
  /** Maps each activity mode to whether system activities are hidden. */
  hideActivitiesInMode?: Record<string, boolean>;
  hideActivityTimestamps?: boolean;
  preventExternalUserAccesses?: boolean;
  /** An empty array means no restrictions. */
  ipAddressRestrictions?: { addresses: string[] }[];
}

export interface Organization {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  name: string;
  description: string | null;
  iconClassNames: string | null;
  iconColor: string | null;
  iconBackgroundColor: string | null;
  imageId: number | null;
  coverImageId: number | null;
  /** True for a real organization. False for the private one that every user has. */
  showAsOrganization: boolean;
  allowManualProvisioning: boolean;
  canUsersChangeTheirEmails: boolean;
  canUsersChangeTheirNames: boolean;
  canUsersChangeTheirUsernames: boolean;
  canUsersDeleteThemselves: boolean;
  settings: OrganizationSettings;
  volumeDetails: { userIds: number[] };
  created_at: Stamp;
  updated_at: Stamp;
}

export interface Organizations {
  organizations: Organization[];
  /** The user's own organization. */
  myOrganizationId: number | null;
}

/** Only sent to users who may manage the organization. All flags are always included. */
export interface OrganizationDetails extends Organization {
  canUsersLoginWithPassword: boolean;
  canUsersLoginWithGoogle: boolean;
  canUsersLoginWithFacebook: boolean;
  canUsersLoginWithMicrosoft: boolean;
  canUsersLoginWithTrello: boolean;
  samlIsEnabled: boolean;
  samlProvisionUsers: boolean;
  samlLoginUrl: string | null;
  samlEntityId: string | null;
  samlCertificate: string | null;
  scimIsEnabled: boolean;
  scimSecret: string | null;
  /** Editions in use. */
  apps: Partial<Record<AppType, { type: AppType; usage?: Json }>>;
}

/** What becomes of a workspace or list when its owner's account is deleted. If it has no heir and does not end, it has no owner any more. */
export interface Fate<Resource> {
  resource: Resource;
  /** The name of the next owner. */
  heir: string | null;
  ends: boolean;
}

export interface Succession {
  /** Those that get another owner. */
  organizations: Fate<Pick<Organization, 'id' | 'name'>>[];
  workspaces: Fate<Omit<Workspace, 'lists'>>[];
  lists: Fate<List>[];
}

export interface OrganizationUser extends User {
  emails: Pick<Email, 'email' | 'isPrimary'>[];
  /** Missing for guests without a role. */
  roleId?: OrganizationRoleId;
  last_seen?: Stamp | null;
  /** Set while the organization has deactivated the account. */
  deactivated_at?: Stamp | null;
  appInstances: Pick<AppInstance, 'appType'>[];
}

export interface OrganizationGroup {
  id: number;
  uuid: Uuid;
  organizationId: number;
  name: string;
  description: string | null;
  /** Only direct members. */
  userIds: number[];
  /** Never contains the group itself, directly or indirectly. */
  subgroupIds: number[];
  /** The group of all users. It cannot be changed or deleted. */
  isAllUsers: boolean;
  roleId?: OrganizationRoleId;
}

export interface OrganizationResources {
  users: OrganizationUser[];
  /** People outside the organization with access to one of its workspaces or lists. */
  externalUsers: OrganizationUser[];
  groups: OrganizationGroup[];
  /** Accesses to workspaces and lists, with accessType. */
  accesses: Access[];
  /** What stays hidden in a list from a person or a group, without an access of theirs. */
  limits: AccessLimit[];
  workspaces: Workspace[];
  lists: List[];
}

export interface UserImportResult {
  createdUsers: OrganizationUser[];
  existingOrganizationUsers: OrganizationUser[];
  existingExternalUsers: OrganizationUser[];
}
