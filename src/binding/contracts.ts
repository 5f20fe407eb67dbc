/** The contracts of the directives and utilities that other areas may use. */
export type * from './contracts/bindings';
export type * from './contracts/constants';
export type * from './contracts/globalEvents';
export type * from './contracts/globals';
export type * from './contracts/observables';
export type * from './contracts/portals';
export type * from './contracts/scope';
export type * from './contracts/services';
export type * from './contracts/storage';
export type * from './contracts/utils';
