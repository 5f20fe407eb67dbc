/** The contracts of field values and their controls: everything that other areas may use. */
export type * from './contracts/dialogs';
export type * from './contracts/grid';
export type * from './contracts/values';
