import { randomInt } from 'node:crypto';
import type { CaptchaChallenge } from '../../src/shared/records';
import { table } from '../db/database';
import { caller } from '../http/caller';
import { describedFailure } from '../http/errors';
import { limitTries } from '../http/limits';
import { hashToken, makeToken } from './secrets';

export const captchas = table<{ id: number; key: string; solution: string; created_at: string }>('captchas', {
  columns: ['key', 'created_at'],
});

const LIFETIME = 30 * 60_000;
/** After this many attempts the visitor needs a new captcha. */
const MAXIMAL_TRIES = 5;

/** The seven strokes of a digit as [x, y, x, y], and which of them a digit has. */
const strokes = { a: '0 0 1 0', b: '1 0 1 1', c: '1 1 1 2', d: '0 2 1 2', e: '0 1 0 2', f: '0 0 0 1', g: '0 1 1 1' };
const digits = ['abcdef', 'bc', 'abged', 'abgcd', 'fgbc', 'afgcd', 'afgedc', 'abc', 'abcdefg', 'abcdfg'];

/** Draws the digits as uneven strokes, so that the image contains no text to extract. */
function draw(solution: string) {
  const shaken = (value: number) => (value + randomInt(-3, 4)).toFixed(0);
  const paths = [...solution].flatMap((digit, place) =>
    [...digits[Number(digit)]].map((stroke) => {
      const [x1, y1, x2, y2] = strokes[stroke as keyof typeof strokes].split(' ').map(Number);
      const point = (x: number, y: number) => `${shaken(14 + place * 32 + x * 18)} ${shaken(10 + y * 18)}`;
      return `M${point(x1, y1)}Q${point((x1 + x2) / 2, (y1 + y2) / 2)} ${point(x2, y2)}`;
    }),
  );
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 170 56" width="170" height="56"><path d="${paths.join('')}" style="fill: none; stroke: currentColor; stroke-width: 3; stroke-linecap: round"/></svg>`;
}

/**
 * Returns an image of digits or, for screen readers, two numbers whose sum is the solution. The client formulates the question in its
 * language.
 */
export function makeCaptcha({ inWords = false } = {}): CaptchaChallenge {
  // a script can add the two numbers, so it must not get many
  if (inWords) limitTries(`captchas in words for ${caller().ip}`, 20, 10, 'ERRORS.TOO_MANY_CAPTCHAS');
  for (const old of captchas.select('"created_at" < ?', new Date(Date.now() - LIFETIME).toISOString())) captchas.remove(old.id);
  const numbers = [randomInt(11, 50), randomInt(2, 50)] as const;
  const solution = inWords ? String(numbers[0] + numbers[1]) : String(randomInt(0, 100_000)).padStart(5, '0');
  const key = makeToken();
  captchas.insert({ key, solution: hashToken(key + solution) });
  return inWords ? { key, html: '', numbers } : { key, html: draw(solution) };
}

/** Checks the solution. `use` also ends the captcha, since each one is valid for one request. */
export function demandCaptcha(key: string, solution: string, { use = false } = {}) {
  const captcha = captchas.first({ key });
  const forgetTries = captcha && limitTries(`captcha ${captcha.id}`, MAXIMAL_TRIES, LIFETIME / 60_000, 'ERRORS.TOO_MANY_CAPTCHA_TRIES');
  const isSolved =
    captcha && Date.parse(captcha.created_at) > Date.now() - LIFETIME && captcha.solution === hashToken(key + solution.trim());
  if (!isSolved) throw describedFailure('BAD_REQUEST', 'ERRORS.CAPTCHA_NOT_SOLVED');
  forgetTries?.();
  if (use) captchas.remove(captcha.id);
}
