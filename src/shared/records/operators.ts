import type { OrganizationRoleId } from './codes';
import type { AppType, Json, Stamp } from './scalars';
import type { Email } from './users';

/** A chart as plain JSON in the form of the client's chart kit. */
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
  /** Equal to the organization's id for a primary member. */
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

/** One cohort; values[0] is the period of registration. */
export interface RetentionRow {
  date: string;
  total: number;
  values: { date: string; count: number }[];
}
