import { caller, demandOwnPage } from '../http/caller';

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
