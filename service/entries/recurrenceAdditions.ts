import { compact, difference, pick, union } from 'lodash-es';
import { moment } from '../../src/shared/dateTime';
import type { ListElement } from '../../src/shared/records';
import { getEntryValue, toEntryValues } from '../../src/shared/utils/entries/entryValue';
import { decodeEntities } from '../../src/shared/utils/plainText';
import { toPlainLines } from '../../src/shared/utils/texts/htmlToLines';
import { now } from '../db/database';
import { elementsOf, isOfCategory } from '../lists/elements';
import { withoutDeleted } from './changes';
import { keysOf } from './fields';
import { filesNamedIn } from './idMapping';
import type { StoredRule } from './recurrence';
import { dateOfSequence } from './recurrenceDates';
import type { StoredEntry } from './store';

/** What people add to the present entry of a recurrence on its day is for that day only. The next one begins as this one did. */

/** Returns the fields whose values are copied to the next occurrence. Places in trees are not. */
export function repeatedFieldsOf(listId: number): ListElement[] {
  const isLeftOut = isOfCategory('Subentries', 'Dependencies', 'Formula');
  return elementsOf(listId).filter((element) => !isLeftOut(element));
}

/**
 * Whether people still set the recurrence up: until its first day begins, and for an hour in any case. What they fill in then is for all dates,
 * and if they move the entry, it was in the wrong list.
 */
export const isNew = (rule: StoredRule): boolean =>
  moment(now()).diff(rule.created_at, 'hours') < 1 || dateOfSequence(rule, 0)!.startOf('day').isAfter(now());

/** Matches the URL of a link in HTML or Markdown. */
const linkUrl = /href="([^"]*)|\]\(([^\s()]*)/gi;

/** Returns the lines, links and pictures of a text, the files or the single value of a field. Zero is as good as nothing. */
function partsOf(entry: Readonly<Record<string, unknown>>, field: ListElement): unknown[] {
  const text = getEntryValue(entry, field, 'text');
  if (typeof text !== 'string') return compact([entry[keysOf(field)[0]]].flat());
  const lines = toPlainLines(text, getEntryValue(entry, field, 'textType')).split('\n');
  const urls = [...decodeEntities(text).matchAll(linkUrl)].map(([, inHtml, inMarkdown]) => inHtml ?? inMarkdown);
  return [...compact(lines.map((line) => line.trim())), ...urls, ...filesNamedIn(text)];
}

/** Whether an entry has no date, a whole day, or one with a time. */
const kindOfDate = (entry: Readonly<Record<string, unknown>>, field: ListElement): 'day' | 'time' | undefined => {
  if (!getEntryValue(entry, field, 'date')) return undefined;
  return getEntryValue(entry, field, 'hasTime') ? 'time' : 'day';
};
export const isSameKindOfDate = (field: ListElement, one: Readonly<Record<string, unknown>>, other: Readonly<Record<string, unknown>>) =>
  kindOfDate(one, field) === kindOfDate(other, field);

/**
 * Returns the present entry as the next one begins. What was added on its day stays there: hours, a tick, minutes, photos, and another label such
 * as "Held" after "Planned". So does a time that its date has got or lost, since the coming dates are those of the rule. What was corrected goes on.
 * If the entry was archived, the next one keeps the references that this has removed.
 */
export function asBegun({ listId, elementId, began }: StoredRule, entry: StoredEntry): StoredEntry {
  if (began?.id !== entry.id) return entry;
  const { values } = began;
  const fields = repeatedFieldsOf(listId);
  const staysThere = (field: ListElement): boolean => {
    if (!(keysOf(field)[0] in values) || field.isPrimary) return false;
    if (field.id === elementId) return !isSameKindOfDate(field, values, entry);
    if (isOfCategory('References')(field)) return Boolean(entry.deprecated_at) && !partsOf(entry, field).length;
    const options = field.elementData.predefinedCategories?.filter(({ deprecated_at }) => !deprecated_at).map(({ id }) => id);
    return difference(partsOf(values, field), options ?? partsOf(entry, field)).length === 0;
  };
  const begun: StoredEntry = Object.assign({}, entry, withoutDeleted(pick(values, fields.filter(staysThere).flatMap(keysOf))));
  // a corrected text takes its new pictures along
  const pictures = filesNamedIn(fields.map((field) => getEntryValue(begun, field, 'text') ?? '').join('\n'));
  const filesOf = (field: ListElement) =>
    union(
      getEntryValue(begun, field, 'files'),
      getEntryValue(entry, field, 'files')?.filter((id) => pictures.has(id)),
    );
  return Object.assign(begun, ...fields.filter(isOfCategory('Files')).map((field) => toEntryValues(field, { files: filesOf(field) })));
}
