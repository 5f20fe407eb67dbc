/** The types of the SDK and of its messages. */
export type * from './actions';
export type * from './commands';
export type * from './common';
export type * from './connection';
export type * from './events';
export type * from './inMemoryDb';
export type * from './loaders';
export type * from './messages';
export type * from './optimisticState';
export type * from './resources';
export type * from './state';
export type * from './store';
export type * from './synchronization';
