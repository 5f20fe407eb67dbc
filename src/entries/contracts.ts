/** The contracts of this area: everything that other areas may use. */
export type * from './contracts/card';
export type * from './contracts/dialogs';
export type * from './contracts/entries';
export type * from './contracts/lists';
export type * from './contracts/valueControls';
