/** The contracts of organizations and access, for use by other areas. */
export type * from './contracts/access';
export type * from './contracts/organizations';
export type * from './contracts/selectedOrganization';
