import type { OrganizationRoleId } from './codes';
import type { AppType, Json, Stamp } from './scalars';
import type { Email } from './users';

/** A chart in the format of the client's chart library. */
export interface ChartConfig {
  type?: string;
  data: { labels: string[]; datasets: { label: string; data: number[]; [key: string]: unknown }[] };
  options?: Json;
}

export interface AdminOrganization {
  id: number;
  name: string;
  owner: { fullname?: string; emails: Pick<Email, 'email'>[] };
  users: AdminMember[];
  externalUsers: AdminMember[];
  showAsOrganization: boolean;
  frozen_at: Stamp | null;
}

export interface AdminMember {
  id: number;
  fullname: string;
  username: string;
  emails: Pick<Email, 'email'>[];
  roleId: OrganizationRoleId | null;
  /** For primary members, the id of the organization. */
  organizationId: number | null;
}

export interface Registration {
  id: number;
  fullname: string;
  language: string;
  apps: AppType[];
  email: string;
  isVerified: boolean;
  registered_at: Stamp;
}

/** The users that have registered in the same period. values[0] is that period. */
export interface RetentionRow {
  date: string;
  total: number;
  values: { date: string; count: number }[];
}
