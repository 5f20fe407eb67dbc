import { textTypes } from '../../../shared/constants/texts';

const normalize = (text: string) => text.trim().replace(/\s+/g, ' ');

/** Whether all that an edit sets is among the texts. Formatted text is not: whoever copies it has lost its format, links and pictures. */
export function isGivenBack(payload: object, texts: readonly string[]): boolean {
  const whole = texts.map(normalize);
  const values = Object.entries(payload).filter(([key]) => key !== 'updated_at');
  return values.every(([key, value]) =>
    key.endsWith('_textType')
      ? value === textTypes.PLAIN
      : typeof value === 'string' && value.trim() !== '' && whole.includes(normalize(value)),
  );
}
