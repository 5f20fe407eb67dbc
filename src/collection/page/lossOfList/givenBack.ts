import { difference } from 'lodash-es';
import { textTypes } from '../../../shared/constants/texts';

const normalize = (text: string) => text.trim().replace(/\s+/g, ' ');

const linesOf = (text: string) => text.split('\n').map(normalize).filter(Boolean);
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

/** Returns whether a message repeats every line of the text. */
export function hasAllLines(message: string, text: string): boolean {
  const lines = new Set(message.split('\n').map(normalize));
  return text.split('\n').every((line) => !normalize(line) || lines.has(normalize(line)));
}
