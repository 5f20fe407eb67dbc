/** The contracts of widgets and dialogs for other areas. */

export type * from './contracts/charts';
export type * from './contracts/confirm';
export type * from './contracts/dialogs';
export type * from './contracts/dragAndDrop';
export type * from './contracts/files';
export type * from './contracts/inputs';
export type * from './contracts/scrolling';
export type * from './contracts/selectDialogs';
export type * from './contracts/shortcuts';
export type * from './contracts/textEditing';
export type * from './contracts/toasts';
export type * from './contracts/virtualScroller';
