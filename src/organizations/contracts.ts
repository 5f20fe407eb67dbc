/** The contracts of organizations and access: what other areas may use. */
export type * from './contracts/access';
export type * from './contracts/organizations';
export type * from './contracts/selectedOrganization';
