/**
 * The records that are exchanged between client and server, over HTTP and the WebSocket. Mostly types; the constants contain the
 * values that both sides must know. Import them from here, not from the files in the folder.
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
export * from './records/releaseNotes';
export * from './records/scalars';
export * from './records/tags';
export * from './records/transactions';
export * from './records/users';
export * from './records/views';
export * from './records/workspacesAndLists';
