import { difference } from 'lodash-es';
import { linesOf } from '../../../binding/offerLostText';
import { textTypes } from '../../../shared/constants/texts';

const normalize = (text: string) => linesOf(text).join(' ');

/** The cells of a Markdown table, or lines. */
const piecesOf = (text: unknown) => (typeof text === 'string' ? text.split('|').flatMap(linesOf) : []);

/**
 * Returns whether the texts include everything that an edit sets, or the cells that it changes in a table. Never true for formatted text,
 * since copying it loses its formatting, links and images.
 */
export function isGivenBack(payload: object, texts: readonly string[], formerValues: Record<string, unknown> = {}): boolean {
  const whole = texts.map(normalize);
  const lines = texts.flatMap(linesOf);
  function areCellsGivenBack(value: string, former: unknown) {
    const changed = value.includes('|') ? difference(piecesOf(value), piecesOf(former)) : [];
    return Boolean(former) && changed.length > 0 && changed.every((cell) => lines.includes(cell));
  }
  const values = Object.entries(payload).filter(([key]) => key !== 'updated_at');
  return values.every(([key, value]) =>
    key.endsWith('_textType')
      ? value === textTypes.PLAIN
      : typeof value === 'string' &&
        value.trim() !== '' &&
        (whole.includes(normalize(value)) || areCellsGivenBack(value, formerValues[key])),
  );
}
