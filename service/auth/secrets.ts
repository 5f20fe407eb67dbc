import { createHash, randomBytes, scryptSync, timingSafeEqual } from 'node:crypto';
import { serviceKey } from '../db/database';
import { sealWith, signWith, unsealWith } from '../db/sealing';

/** Credentials are stored as hashes. Secrets that have to be shown again are encrypted with the server's own key. */

const equal = (one: Buffer, other: Buffer) => one.length === other.length && timingSafeEqual(one, other);

export const makeToken = () => randomBytes(32).toString('base64url');
/** For random secrets, which cannot be guessed. Passwords need `hashPassword`. */
export const hashToken = (token: string) => createHash('sha256').update(token).digest('base64url');

export function hashPassword(password: string) {
  const salt = randomBytes(16);
  return `${salt.toString('base64url')}.${scryptSync(password.normalize(), salt, 32).toString('base64url')}`;
}

export function isPassword(password: string, stored: string | null | undefined) {
  const [salt, hash] = (stored ?? hashOfNobody).split('.').map((part) => Buffer.from(part, 'base64url'));
  return equal(scryptSync(password.normalize(), salt, 32), hash);
}
/** Checked when there is no stored password, so that the response takes as long as with one. */
const hashOfNobody = `${'A'.repeat(22)}.${'A'.repeat(43)}`;

/** Signs a link, to prove that it came from this server. The parts say what the link is for. */
export const sign = (...parts: (string | number)[]) => signWith(serviceKey(), parts);
export const isSigned = (signature: string, ...parts: (string | number)[]) => equal(Buffer.from(signature), Buffer.from(sign(...parts)));

export const seal = (text: string) => sealWith(serviceKey(), text);
export const unseal = (text: string) => unsealWith(serviceKey(), text);
