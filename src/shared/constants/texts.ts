import { CODES } from '../records';

/** Format of a text value and of rich texts. */
export const textTypes = CODES.textTypes;

/** Follows what is kept of a shortened text. */
export const textEllipsis = '…';

/**
 * Every mention in a message: white space, if any, the at sign and the user name.
 * One global pattern for all: use it with `match` and `replace`, never with `test`.
 */
export const mentionUsernameRegex = /(?:^|\s)@[a-z0-9_](?:[a-z0-9._-]*[a-z0-9_])?/gi;

export const validUsernameRegex = /^[a-z0-9_](?:[a-z0-9._-]*[a-z0-9_])?$/i;
export const usernameMinimumLength = 3;
export const usernameMaximumLength = 30;

/** Mentions every member. */
export const usernameToMentionAllUsers = 'all';
