import { randomInt } from 'node:crypto';
import { captchaLifetime } from '../../src/shared/constants/publicPages';
import type { CaptchaChallenge } from '../../src/shared/records';
import { table } from '../db/database';
import { caller } from '../http/caller';
import { describedFailure } from '../http/errors';
import { limitTries } from '../http/limits';
import { digits } from './captchaDigits';
import { hashToken, makeToken } from './secrets';

export const captchas = table<{ id: number; key: string; solution: string; created_at: string }>('captchas', {
  columns: ['key', 'created_at'],
});

/** A page replaces its captcha after `captchaLifetime`, and a submission may just be on its way then. */
const LIFETIME = captchaLifetime + 60_000;
/** After this many attempts the visitor needs a new captcha. */
const MAXIMAL_TRIES = 5;

/** Draws the digits as curves, each turned, moved and sized differently, so that the image contains no text to extract. */
function draw(solution: string) {
  const vary = (range: number) => (randomInt(-100, 101) / 100) * range;
  const curves = [...solution].map((digit, place) => {
    const [turn, size, left, top] = [vary(0.2), 1 + vary(0.12), 28 + place * 29 + vary(3), 28 + vary(4)];
    const points = digits[Number(digit)].flatMap((x, index, all) => {
      if (index % 2) return [];
      const [across, down] = [(x - 10) * size, (all[index + 1] - 16) * size];
      const point = [left + across * Math.cos(turn) - down * Math.sin(turn), top + across * Math.sin(turn) + down * Math.cos(turn)];
      return point.map((value) => value.toFixed(1)).join(' ');
    });
    return `M${points[0]}C${points.slice(1).join(' ')}`;
  });
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 170 56" width="170" height="56"><path d="${curves.join('')}" style="fill: none; stroke: currentColor; stroke-width: 3; stroke-linecap: round; stroke-linejoin: round"/></svg>`;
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
