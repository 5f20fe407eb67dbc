import type { Access } from './accesses';
import type { OrganizationRoleId } from './codes';
import type { AppType, Json, ShortId, Stamp, Uuid } from './scalars';
import type { AppInstance, Email, User } from './users';
import type { List, Workspace } from './workspacesAndLists';

export interface OrganizationSettings {
  /** false: may not be installed; absent: may. */
  installableApps?: Partial<Record<AppType, boolean>>;
  hideAppSelector?: boolean;
  /** Activity mode -> system activities hidden. */
  hideActivitiesInMode?: Record<string, boolean>;
  hideActivityTimestamps?: boolean;
  preventExternalUserAccesses?: boolean;
  /** Empty: none. */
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
  /** True: a real organization; false: the private one that every user has. */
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

/** For those who may manage the organization. Every flag is sent explicitly. */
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

export interface OrganizationUser extends User {
  emails: Pick<Email, 'email' | 'isPrimary'>[];
  /** Absent: a guest without a role. */
  roleId?: OrganizationRoleId;
  last_seen?: Stamp | null;
  appInstances: Pick<AppInstance, 'appType'>[];
}

export interface OrganizationGroup {
  id: number;
  uuid: Uuid;
  organizationId: number;
  name: string;
  description: string | null;
  /** Direct members. */
  userIds: number[];
  /** Never leads back to the group itself. */
  subgroupIds: number[];
  /** The group of everybody; cannot be changed or deleted. */
  isAllUsers: boolean;
  roleId?: OrganizationRoleId;
}

export interface OrganizationResources {
  users: OrganizationUser[];
  /** People outside who hold an access to a workspace or list of the organization. */
  externalUsers: OrganizationUser[];
  groups: OrganizationGroup[];
  /** Accesses to workspaces and lists, with accessType. */
  accesses: Access[];
  workspaces: Workspace[];
  lists: List[];
}

export interface UserImportResult {
  createdUsers: OrganizationUser[];
  existingOrganizationUsers: OrganizationUser[];
  existingExternalUsers: OrganizationUser[];
}
