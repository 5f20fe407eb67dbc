/** The contracts of activities, comments, notifications and reminders: everything that other areas may use. */
export type * from './contracts/activities';
export type * from './contracts/chat';
export type * from './contracts/notifications';
export type * from './contracts/reminders';
export type * from './contracts/subscriptions';
