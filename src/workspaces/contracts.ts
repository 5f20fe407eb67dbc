/** The contracts of workspaces and list setup, for use by other areas. */
export type * from './contracts/dialogs';
export type * from './contracts/listServices';
export type * from './contracts/liveCache';
export type * from './contracts/restModels';
export type * from './contracts/viewModel';
