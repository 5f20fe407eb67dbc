import type { TextId } from '../../shared/textIds';
import { getBytesForFileSizeWithUnit } from '../../shared/utils/numbers';

/** Returns 12 for "12 letters", 1000 for "1.000", and null for a text that does not start with a number. */
export function parseCharacterLimit(text: string): number | null {
  // biome-ignore lint/correctness/useParseIntRadix: "0x20" is read as hexadecimal
  const limit = Number.parseInt(text.replace(/(?<=\d)[.,\s'’](?=\d{3}(?!\d))/g, ''));
  return Number.isNaN(limit) ? null : limit;
}

/** Converts a text such as "1.5 MB" to bytes. Returns null if there is no number or unit. */
export function parseFileSize(text: string): number | null {
  const [, size, unit] = /(?<![\d,.])([\d,.]+)\s*([a-z]{1,2})/i.exec(text) ?? [];
  return size ? getBytesForFileSizeWithUnit(Number.parseFloat(size.replace(',', '.')), unit) : null;
}

/** Returns the first item of a comma-separated list that is not a MIME type. */
export function findAcceptProblem(accept: string): { translateId: TextId; expression: string } | null {
  for (const expression of accept ? accept.split(',') : []) {
    if (expression.startsWith('.')) return { translateId: 'FORMS.NO_FILE_EXTENSIONS', expression };
    if (!/\w\/[\w*+.]/.test(expression)) return { translateId: 'FORMS.INVALID_MIMETYPE', expression };
  }
  return null;
}

export const acceptsImages = (accept: string) =>
  !accept || accept.split(',').some((expression) => expression.trim().toLowerCase().startsWith('image/'));
