// Cookies that bind a sign-in to the browser that has begun it. Otherwise a link on any page could sign in the reader as somebody else.

/** Contains the key of the page that waits for the sign-in of another edition. */
export const handoverCookie = 'handover';

/** Set with the redirect to `/login?token=…`, which ends a sign-in on another page. Contains the beginning of the token. */
export const issuedTokenCookie = 'issued_token';
export const beginningOfToken = (token: string) => token.slice(0, 12);
