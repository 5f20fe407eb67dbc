/** The contracts of the list page: everything that other areas may use. */
export type * from './contracts/dialogs';
export type * from './contracts/filters';
export type * from './contracts/listPage';
export type * from './contracts/userViews';
