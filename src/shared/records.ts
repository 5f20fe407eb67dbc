/**
 * The records that travel between client and server, over HTTP and over the WebSocket. Mostly types; the constants are the
 * numbers and names that both sides must agree on. Import them from here, not from the files of the folder.
 */
export * from './records/accesses';
export * from './records/actions';
export * from './records/activities';
export * from './records/automations';
export * from './records/backgroundsAndTemplates';
export * from './records/calendarsAndImport';
export * from './records/codes';
export * from './records/common';
export * from './records/elements';
export * from './records/entries';
export * from './records/files';
export * from './records/filters';
export * from './records/notifications';
export * from './records/oauth';
export * from './records/operators';
export * from './records/organizations';
export * from './records/pushSocket';
export * from './records/scalars';
export * from './records/tags';
export * from './records/transactions';
export * from './records/users';
export * from './records/views';
export * from './records/workspacesAndLists';
