import { textTypes } from '../../../shared/constants/texts';

const normalize = (text: string) => text.trim().replace(/\s+/g, ' ');

/**
 * Returns whether the texts include everything that an edit sets. Never true for formatted text, since copying it loses its
 * formatting, links and images.
 */
export function isGivenBack(payload: object, texts: readonly string[]): boolean {
  const whole = texts.map(normalize);
  const values = Object.entries(payload).filter(([key]) => key !== 'updated_at');
  return values.every(([key, value]) =>
    key.endsWith('_textType')
      ? value === textTypes.PLAIN
      : typeof value === 'string' && value.trim() !== '' && whole.includes(normalize(value)),
  );
}

/** Returns whether a message repeats every line of the text. */
export function hasAllLines(message: string, text: string): boolean {
  const lines = new Set(message.split('\n').map(normalize));
  return text.split('\n').every((line) => !normalize(line) || lines.has(normalize(line)));
}
