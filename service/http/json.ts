import { failure } from './errors';

/** Far beyond what clients send, and far below what overflows the stack or the database's JSON parser. */
const MAXIMAL_DEPTH = 200;

function isTooDeep(text: string): boolean {
  let depth = 0;
  let isInString = false;
  for (let index = 0; index < text.length; index++) {
    const character = text[index];
    if (character === '"') isInString = !isInString;
    else if (isInString) index += character === '\\' ? 1 : 0;
    else if (character === '}' || character === ']') depth--;
    else if ((character === '{' || character === '[') && ++depth > MAXIMAL_DEPTH) return true;
  }
  return false;
}

/** Parses JSON that came with a request. `malformed` makes the error for a text that is none. */
export function parseJson(text: string, malformed: () => Error): unknown {
  if (isTooDeep(text)) throw failure('BAD_REQUEST', `JSON may be nested ${MAXIMAL_DEPTH} levels deep at most.`);
  try {
    return JSON.parse(text);
  } catch {
    throw malformed();
  }
}
