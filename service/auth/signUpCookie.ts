import { caller, demandOwnPage } from '../http/caller';
import { makeToken, sign } from './secrets';

const WEEK = 7 * 24 * 60 * 60;
const proofOf = (userId: number) => sign('signed up', userId);

/**
 * A cookie for the browser in which somebody has signed up. A person who opens the mailed link in another browser may own the e-mail
 * address without having signed up with it. Without a user the cookie proves nothing.
 */
export const signUpCookie = (userId?: number) => {
  demandOwnPage();
  const secure = caller().origin.startsWith('https:') ? '; Secure' : '';
  const proof = userId === undefined ? makeToken() : proofOf(userId);
  return { 'set-cookie': `signed_up=${proof}; Path=/api/v1/emails; HttpOnly; SameSite=Strict; Max-Age=${WEEK}${secure}` };
};

export const hasSignedUpHere = (userId: number): boolean => caller().signUpProof === proofOf(userId);
