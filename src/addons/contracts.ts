/** The contracts of add-ons and integrations, for use by other areas. */
export type * from './contracts/addons';
export type * from './contracts/apps';
export type * from './contracts/calendarSync';
export type * from './contracts/teams';
export type * from './contracts/userTags';
