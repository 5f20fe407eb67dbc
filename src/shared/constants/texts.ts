import { CODES } from '../records';

/** The formats of text values. */
export const textTypes = CODES.textTypes;

/** Appended to shortened texts. */
export const textEllipsis = '…';

/**
 * Matches every mention in a message: an optional space, the at sign and the user name. Because it is a global pattern, use it with
 * `match` and `replace`, never with `test`.
 */
export const mentionUsernameRegex = /(?:^|\s)@[a-z0-9_](?:[a-z0-9._-]*[a-z0-9_])?/gi;

export const validUsernameRegex = /^[a-z0-9_](?:[a-z0-9._-]*[a-z0-9_])?$/i;
export const usernameMinimumLength = 3;
export const usernameMaximumLength = 30;

/** Mentions every member. */
export const usernameToMentionAllUsers = 'all';

/** The id of the text that greets new users. It is stored instead of the text, so that everybody reads it in their language. */
export const welcomeTextId = 'RELEASE_NOTES.WELCOME';

/** The browser's storage keeps texts that could not be saved under this and the user's id. */
export const lostTextsPrefix = 'tavrin-lost-texts:';
/** The draft of what was typed into open forms when the page or the session ended. */
export const formDraftKey = 'tavrin-texts-of-open-forms';
