import { beginningOfToken, issuedTokenCookie } from '../../src/shared/signInCookies';
import { caller, demandOwnPage } from '../http/caller';
import { Reply } from '../http/replies';

const COOKIE_LIFETIME = 365 * 24 * 60 * 60;

/**
 * Browsers load pictures with it, so it goes with every new token that the client keeps. The client's script reads it, so it
 * cannot be hidden from scripts.
 */
export const tokenCookie = (token: string, lifetime = COOKIE_LIFETIME) => {
  demandOwnPage();
  const secure = caller().origin.startsWith('https:') ? '; Secure' : '';
  return { 'set-cookie': `access_token=${token}; Path=/; SameSite=Lax; Max-Age=${lifetime}${secure}` };
};

/** Redirects to the sign-in page, which accepts the token only in this browser. */
export function redirectWithToken(token: string, url: string): Reply {
  demandOwnPage();
  const location = `${url}${url.includes('?') ? '&' : '?'}token=${token}`;
  const cookie = `${issuedTokenCookie}=${beginningOfToken(token)}; Path=/; SameSite=Lax; Max-Age=300`;
  return new Reply(null, { location, 'set-cookie': cookie }, 302);
}
