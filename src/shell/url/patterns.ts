import type { LinkPatternOptions } from '../contracts';

/*
 * Texts are searched for links while people type, and they come from strangers. So that no text makes the search slow, no
 * piece of these patterns can match the same characters in two ways, and what could be tried again from every character of
 * a long word is limited, far above what real addresses have.
 */

const hostCharacter = '[a-z0-9\\u00a1-\\uffff]';
const topLevelCharacter = '[a-z\\u00a1-\\uffff]';

/** Labels may hold hyphens and all but the last two underscores, within; the last has no digits. */
const hostname =
  `(?:${hostCharacter}+(?:[-_]+${hostCharacter}+)*\\.){0,30}` + `${hostCharacter}+(?:-+${hostCharacter}+)*` + `\\.${topLevelCharacter}{2,}`;

const byte = '(?:25[0-5]|2[0-4]\\d|1\\d\\d|[1-9]\\d|\\d)';
const ipAddress = `${byte}(?:\\.${byte}){3}`;

export function getURLRegExpString({ httpOnly = false, allowLocalhost = true, allowIps = true }: LinkPatternOptions = {}): string {
  // a run of letters counts from its first one
  const scheme = httpOnly ? 'https?://' : '(?<![a-z])[a-z]+://';
  const hosts = [hostname, allowLocalhost && 'localhost', allowIps && ipAddress].filter(Boolean).join('|');
  return `(?:${scheme}|www\\.)(?:\\S{1,1000}@)?(?:${hosts})(?::\\d{2,5})?(?:[/?#][^\\s)\\]"]*)?`;
}

export const getURLRegExp = (options?: LinkPatternOptions) => new RegExp(getURLRegExpString(options), 'gi');

const nameCharacter = '[^<>()[\\].,;:\\s@"]';
/** Not in the middle of a name, where the search has failed already; behind another address a new one may begin anywhere. */
const startOfName = `(?:(?<!${nameCharacter}\\.?)|(?<=@[^\\s@]{1,255}))`;

export const getEmailRegExpString = () =>
  `(?:${startOfName}${nameCharacter}+(?:\\.${nameCharacter}+)*|"[^"\\r\\n]+")@(?:\\[${ipAddress}\\]|${hostname})`;

export const getEmailRegExp = () => new RegExp(getEmailRegExpString(), 'gi');

const wholeHostname = new RegExp(`^${hostname}$`, 'i');
export const isValidEmailDomain = (text: string) => wholeHostname.test(text);

// every character is checked once, ahead of the rest: a dot, then two more characters, is all that is left to find
const validAddress = /^(?=[\w\-.~:/?#[\]@!$&%'()*+,;=]+$)(?:(?:https|webcal):\/\/)?[\w.-]+\.[\w.-]./;
export const isValidUrl = (text: string) => validAddress.test(text);
