/** The contracts of accounts, sign-in and onboarding: what other areas may use. */
export type * from './contracts/oAuth';
export type * from './contracts/onboarding';
export type * from './contracts/profile';
export type * from './contracts/signIn';
export type * from './contracts/tracking';
