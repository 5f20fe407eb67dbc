/** The contracts of files, exports and the phone and desktop apps: everything that other areas may use. */
export type * from './contracts/clipboard';
export type * from './contracts/csv';
export type * from './contracts/desktop';
export type * from './contracts/drawing';
export type * from './contracts/exports';
export type * from './contracts/files';
export type * from './contracts/mobile';
export type * from './contracts/sound';
