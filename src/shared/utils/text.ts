import { textEllipsis } from '../constants/texts';
import type { List } from '../records';
import { getAsciiTable, getLowerCaseLetters } from './characterTables';
import { type ParametersFor, validateParameters } from './validateParameters';

/** Shortens a text to `maximum` characters (50 by default), including the ellipsis. */
export function shorten(text: string | null | undefined, maximum?: number): string {
  const limit = maximum || 50;
  const whole = text ?? '';
  return whole.length > limit ? whole.slice(0, Math.max(0, limit - 3)) + textEllipsis : whole;
}

/** Converts "Ærøskøbing" to "AEroskobing". Characters without an equivalent are kept. */
export function replaceDiacriticsWithAsciiCharacters(text: string | null | undefined): string {
  const table = getAsciiTable();
  return (text ?? '').replace(/[^\0-\x7f]/g, (character) => table.get(character) ?? character);
}

/** Returns the readable part of a link: lower-case letters, digits and hyphens. */
export function normalizeStringForLink(text: string | null | undefined): string {
  const letters = getLowerCaseLetters();
  return (text ?? '')
    .toLowerCase()
    .replace(/[^\s0-9]/g, (character) => (letters.has(character) ? character : ''))
    .trim()
    .replace(/\s+/g, '-')
    .slice(0, 128);
}

/** Returns the URL scheme of an edition's phone app, which is derived from its host: "team-1.board.io" becomes "teamboard". */
export const getAppProtocolFromHostname = (hostname: string): string =>
  hostname
    .toLowerCase()
    .replace(/\.[^.]+$/, '')
    .replace(/[^a-z]/g, '');

const entryNameParameters = {
  list: { type: ['object', 'null'], default: null },
  amount: { type: 'number', default: 1 },
  plural: { type: 'boolean', default: false },
  defaultName: { type: 'string', default: 'Item' },
  defaultNamePlural: { type: 'string', default: 'Items' },
} as const;

/** Returns the list's name for its entries, such as "task". */
export function getListEntryNameForList(
  parameters?: Omit<ParametersFor<typeof entryNameParameters>, 'list'> & {
    list?: Partial<Pick<List, 'itemName' | 'itemNamePlural'>> | null;
  },
): string {
  const { list, amount, plural, defaultName, defaultNamePlural } = validateParameters(parameters, entryNameParameters);
  return plural || amount > 1 ? list?.itemNamePlural || defaultNamePlural : list?.itemName || defaultName;
}
