/** The contracts of workspaces and list setup: what other areas may use. */
export type * from './contracts/dialogs';
export type * from './contracts/listServices';
export type * from './contracts/liveCache';
export type * from './contracts/restModels';
export type * from './contracts/viewModel';
