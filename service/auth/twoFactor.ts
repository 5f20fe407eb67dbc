import { createHmac, randomBytes } from 'node:crypto';
import { createRequire } from 'node:module';
import { now, table } from '../db/database';
import { describedFailure, failure } from '../http/errors';
import { hashToken, seal, unseal } from './secrets';

/** Two-factor authentication with an authenticator app, which shows a new code every 30 seconds (RFC 6238). */

interface TwoFactor {
  id: number;
  userId: number;
  isEnabled: boolean;
  sealedSecret: string;
  secretMadeAt: string;
  /** The time step of the newest code that was used. Each code is valid once. */
  lastStep: number;
  /** Hashes of the backup codes, for users without their authenticator app. A used code is removed. */
  backupCodeHashes: string[];
}

const setups = table<TwoFactor>('twoFactor', { columns: ['userId'] });

const STEP = 30_000;
/** How long a new secret waits for its first code. */
const SETUP_TIME = 15 * 60_000;
const BACKUP_CODES = 8;

export const isTwoFactorEnabled = (userId: number): boolean => setups.first({ userId })?.isEnabled ?? false;

/* --------------------------------------------------------------------- codes */

const alphabet = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567';

/** Authenticator apps take secrets in Base32, whose letters are hard to confuse. */
function toBase32(bytes: Uint8Array): string {
  const bits = [...bytes].map((byte) => byte.toString(2).padStart(8, '0')).join('');
  return (bits.match(/.{1,5}/g) ?? []).map((part) => alphabet[Number.parseInt(part.padEnd(5, '0'), 2)]).join('');
}

function fromBase32(text: string): Buffer {
  const bits = [...text].map((letter) => alphabet.indexOf(letter).toString(2).padStart(5, '0')).join('');
  return Buffer.from((bits.match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2)));
}

const stepOf = (time: number) => Math.floor(time / STEP);

export function codeAt(secret: string, time: number): string {
  const counter = Buffer.alloc(8);
  counter.writeBigUInt64BE(BigInt(stepOf(time)));
  const hash = createHmac('sha1', fromBase32(secret)).update(counter).digest();
  const place = hash[hash.length - 1] & 15;
  return String((hash.readUInt32BE(place) & 0x7fffffff) % 1_000_000).padStart(6, '0');
}

/** Accepts codes of neighbouring time steps, since clocks differ a little and typing takes time. */
function findStep({ sealedSecret, lastStep }: TwoFactor, code: string): number | undefined {
  const [secret, time] = [unseal(sealedSecret), Date.now()];
  return [time - STEP, time, time + STEP].find((near) => stepOf(near) > lastStep && codeAt(secret, near) === code);
}

/** Checks a code of the app, or a backup code, and marks it as used. */
function useCode(setup: TwoFactor, given: string): void {
  const code = given.replace(/[\s-]/g, '').toLowerCase();
  const time = findStep(setup, code);
  if (time !== undefined) {
    setups.update(setup.id, { lastStep: stepOf(time) });
    return;
  }
  const backupCodeHashes = setup.backupCodeHashes.filter((hash) => hash !== hashToken(code));
  if (backupCodeHashes.length === setup.backupCodeHashes.length) throw failure('TWO_FA_INVALID_TOKEN');
  setups.update(setup.id, { backupCodeHashes });
}

/** Throws unless the user has no 2FA, or gives a valid code. */
export function demandSecondFactor(userId: number, code: string | null | undefined): void {
  const setup = setups.first({ userId });
  if (!setup?.isEnabled) return;
  if (!code?.trim()) throw failure('TWO_FA_NO_TOKEN');
  useCode(setup, code);
}

/* --------------------------------------------------------------------- setup */

function drawCode(text: string): string {
  const { create } = createRequire(import.meta.url)('qrcode') as typeof import('qrcode');
  const { size, data } = create(text, {}).modules;
  const path = Array.from(data, (isDark, index) => (isDark ? `M${(index % size) + 4} ${Math.floor(index / size) + 4}h1v1h-1z` : '')).join(
    '',
  );
  const whole = size + 8;
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${whole} ${whole}" width="${whole * 5}" height="${whole * 5}" shape-rendering="crispEdges"><rect width="100%" height="100%" fill="#fff"/><path d="${path}"/></svg>`;
  return `data:image/svg+xml;base64,${Buffer.from(picture).toString('base64')}`;
}

/** Creates a new secret. It takes effect once a code made with it was entered. */
export function startTwoFactor(userId: number, account: string): { secret: string; qrcode: string } {
  const known = setups.first({ userId });
  // otherwise a password alone would be enough to replace the user's authenticator app
  if (known?.isEnabled) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.TWO_FACTOR_IS_ON');
  const secret = toBase32(randomBytes(20));
  const values = { sealedSecret: seal(secret), secretMadeAt: now(), isEnabled: false, lastStep: 0, backupCodeHashes: [] };
  if (known) setups.update(known.id, values);
  else setups.insert({ userId, ...values });
  return { secret, qrcode: drawCode(`otpauth://totp/Tavrin:${encodeURIComponent(account)}?secret=${secret}&issuer=Tavrin`) };
}

/** Returns the backup codes. They cannot be read again. */
export function finishTwoFactor(userId: number, code: string): string[] {
  const setup = setups.first({ userId });
  if (setup?.isEnabled) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.TWO_FACTOR_IS_ON');
  if (!setup || Date.parse(setup.secretMadeAt) < Date.now() - SETUP_TIME)
    throw describedFailure('TWO_FA_SECRET_EXPIRED', 'ERRORS.TWO_FACTOR_SECRET_EXPIRED');
  useCode(setup, code);
  const backupCodes = Array.from({ length: BACKUP_CODES }, () => toBase32(randomBytes(10)).toLowerCase());
  setups.update(setup.id, { isEnabled: true, backupCodeHashes: backupCodes.map(hashToken) });
  return backupCodes.map((backupCode) => backupCode.replace(/(.{4})(?=.)/g, '$1-'));
}

export function forgetTwoFactor(userId: number): void {
  for (const { id } of setups.where({ userId })) setups.remove(id);
}

export function endTwoFactor(userId: number, code: string): void {
  const setup = setups.first({ userId });
  if (!setup?.isEnabled) return;
  useCode(setup, code);
  setups.remove(setup.id);
}
