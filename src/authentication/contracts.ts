/** The contracts of accounts, sign-in and onboarding, for use by other areas. */
export type * from './contracts/oAuth';
export type * from './contracts/onboarding';
export type * from './contracts/profile';
export type * from './contracts/signIn';
export type * from './contracts/tracking';
