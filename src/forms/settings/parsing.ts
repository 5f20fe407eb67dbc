import { getBytesForFileSizeWithUnit } from '../../shared/utils/numbers';

/** "12 letters" is 12. Null for a text that starts with no number. */
export function parseCharacterLimit(text: string): number | null {
  // biome-ignore lint/correctness/useParseIntRadix: "0x20" is read as hexadecimal
  const limit = Number.parseInt(text);
  return Number.isNaN(limit) ? null : limit;
}

/** "1.5 MB" in bytes. Null for a text without a number and a unit. */
export function parseFileSize(text: string): number | null {
  const [, size, unit] = /(?<![\d,.])([\d,.]+)\s*([a-z]{1,2})/i.exec(text) ?? [];
  return size ? getBytesForFileSizeWithUnit(Number.parseFloat(size), unit) : null;
}

/** The first expression of a comma-separated list that is no MIME type. */
export function findAcceptProblem(accept: string): { translateId: string; expression: string } | null {
  for (const expression of accept ? accept.split(',') : []) {
    if (expression.startsWith('.')) return { translateId: 'FORMS.NO_FILE_EXTENSIONS', expression };
    if (!/\w\/[\w*+.]/.test(expression)) return { translateId: 'FORMS.INVALID_MIMETYPE', expression };
  }
  return null;
}

export const acceptsImages = (accept: string) =>
  !accept || accept.split(',').some((expression) => expression.trim().toLowerCase().startsWith('image/'));
