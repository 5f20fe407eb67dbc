/** The contracts of the application shell for other areas. */
export type * from './contracts/apps';
export type * from './contracts/authentication';
export type * from './contracts/backgrounds';
export type * from './contracts/errors';
export type * from './contracts/lazyLoad';
export type * from './contracts/localization';
export type * from './contracts/navigation';
export type * from './contracts/pageParts';
export type * from './contracts/platform';
export type * from './contracts/resourceModels';
export type * from './contracts/rootScopeEvents';
export type * from './contracts/router';
export type * from './contracts/sdkClient';
export type * from './contracts/stateNames';
export type * from './contracts/url';
