import { TavrinErrorCodes } from '../../errorCodes';

/** The message of a formula whose result is infinite or undefined. */
export const notANumber = 'The result is not a number.';

const idOf = (key: string) => `ERRORS.FORMULA_${key}`;

/** The ids of the translated messages, with the fixed parts of the English ones and the numbers of the details between them. */
const messages = [
  { id: idOf('NOT_A_NUMBER'), parts: [notANumber] },
  ...Object.entries(TavrinErrorCodes)
    .filter(([key]) => key.startsWith('FORMULA_'))
    .map(([key, { description }]) => ({ id: idOf(key.slice('FORMULA_'.length)), parts: description.split(/\$(\d)/) })),
];

/** Returns the details of a message that was made of these parts, otherwise null. */
function readDetails([start, ...rest]: readonly string[], message: string): Record<string, string> | null {
  if (!message.startsWith(start)) return null;
  const details: Record<string, string> = {};
  let from = start.length;
  for (let index = 0; index < rest.length; index += 2) {
    const [number, next] = rest.slice(index, index + 2);
    const end = index + 2 === rest.length ? message.length - next.length : message.indexOf(next, from);
    if (end < from || !message.startsWith(next, end)) return null;
    details[`detail${number}`] = message.slice(from, end);
    from = end + next.length;
  }
  return from === message.length ? details : null;
}

/** Translates the message that is stored in an entry when a formula has no result. All users get the same one, in English. */
export function translateFormulaError(translate: (id: string, values?: object) => string, message: string): string {
  for (const { id, parts } of messages) {
    const details = readDetails(parts, message);
    const translated = details && translate(id, details);
    if (translated && translated !== id) return translated;
  }
  return message;
}
