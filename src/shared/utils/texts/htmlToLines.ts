import { textTypes } from '../../constants/texts';
import { toPlainText } from '../plainText';

/** Returns the text of HTML, with its lines. */
export const htmlToLines = (html: string) =>
  html
    .split(/<br\s*\/?>|<\/(?:div|p|li|h\d|tr|blockquote|pre)>/i)
    .map((line) => toPlainText(line, textTypes.HTML))
    .join('\n')
    .trim();
