import { uniq } from 'lodash-es';
import { categoryColors } from '../../src/shared/constants/lists';
import { ELEMENT_CATEGORIES, type ElementCategoryName, type ListElement, type PredefinedCategory } from '../../src/shared/records';
import { getDateDisplayString } from '../../src/shared/utils/dates/dates';
import { getUniversalMoment } from '../../src/shared/utils/dates/universalMoment';
import { getEntryValue, type ValuePart } from '../../src/shared/utils/entries/entryValue';
import { parseNumberFromInput } from '../../src/shared/utils/numbers';
import { getUserSettingsWithDefaults } from '../../src/shared/utils/settings';
import { userIdsOf } from '../access/accesses';
import { toUsers } from '../auth/people';
import { caller } from '../http/caller';
import { failure } from '../http/errors';
import { categoryOf } from '../lists/elements';
import { entriesOf, type StoredEntry, searchTextOf, writeEntry } from './store';
import { isEmptyValue } from './values';

export interface ConversionParameters {
  /** Which part of a written date comes first. */
  dateFormat?: 'month' | 'day' | 'year';
  /** "no_time", or a pattern. */
  timeFormat?: string;
}

const settings = () => getUserSettingsWithDefaults({ userSettings: caller().user?.settings });

/** Returns the value of a field as texts, one for each option or person. */
function textsOf(entry: StoredEntry, element: ListElement): string[] {
  const at = <Part extends ValuePart>(part: Part) => getEntryValue(entry, element, part);
  const filled = (text: unknown) => (isEmptyValue(text) ? [] : [String(text)]);
  switch (categoryOf(element).name) {
    case 'Textfield':
      return filled(searchTextOf(entry, element));
    case 'Number':
      return filled(at('number'));
    case 'Formula':
      return filled(at('value'));
    case 'Link':
      return filled(at('link'));
    case 'Checkbox':
      return at('checked') === null || at('checked') === undefined ? [] : [at('checked') ? 'true' : 'false'];
    case 'Date':
      return filled(
        getDateDisplayString({
          startDate: at('date'),
          endDate: at('endDate'),
          duration: at('duration'),
          hasTime: at('hasTime'),
          timezone: caller().user?.timezone,
          userSettings: settings(),
        }),
      );
    case 'Categories': {
      const options = element.elementData.predefinedCategories ?? [];
      return ((at('categories') ?? []) as number[]).flatMap((id) => options.find((option) => option.id === id)?.name ?? []);
    }
    case 'Persons':
      return toUsers((at('persons') ?? []) as number[]).map(({ displayname }) => displayname);
    default:
      return [];
  }
}

const datePatterns = {
  month: ['M/D/YYYY', 'M.D.YYYY', 'M-D-YYYY'],
  day: ['D/M/YYYY', 'D.M.YYYY', 'D-M-YYYY'],
  year: ['YYYY/M/D', 'YYYY.M.D', 'YYYY-M-D'],
};

function toDate(text: string, { dateFormat = 'day', timeFormat = 'no_time' }: ConversionParameters) {
  const hasTime = timeFormat !== 'no_time';
  // dates that begin with the year are never ambiguous
  const patterns = uniq([...datePatterns[dateFormat], ...datePatterns.year]).map((pattern) =>
    hasTime ? `${pattern} ${timeFormat}` : pattern,
  );
  const date = getUniversalMoment(caller().user?.timezone)(text.trim(), patterns, true);
  return date.isValid() ? { date: hasTime ? date.toISOString() : date.format('YYYY-MM-DD'), hasTime } : null;
}

type Convert = (texts: string[], entry: StoredEntry) => Record<string, unknown> | null;

/** Returns the conversion from text to a type of field. It gives null for texts that do not fit. */
function makeConversion(target: ListElement, parameters: ConversionParameters): Convert {
  const decimalFormat = Number(settings().decimalFormat);
  switch (categoryOf(target).name) {
    case 'Textfield':
      return (texts) => ({ text: texts.join(', ') });
    case 'Link':
      return ([text]) => ({ link: text });
    case 'Number':
      return ([text]) => {
        const isPlain = /^-?\d+(\.\d+)?$/.test(text);
        const number = isPlain ? Number(text) : parseNumberFromInput({ decimalFormat, numberInput: text, listElement: target });
        return number === null ? null : { number };
      };
    case 'Checkbox':
      return ([text]) => ({ checked: !/^(false|no|0|-|off)?$/i.test(text.trim()) });
    case 'Date':
      return ([text]) => toDate(text, parameters);
    case 'Persons': {
      const people = toUsers(userIdsOf({ listId: target.listId }));
      const find = (text: string) =>
        people.find((person) =>
          [person.displayname, person.username, person.email].some((name) => name?.toLowerCase() === text.trim().toLowerCase()),
        );
      return (texts) => {
        const found = texts.flatMap((text) => text.split(',')).flatMap((text) => find(text)?.id ?? []);
        return found.length ? { persons: uniq(found) } : null;
      };
    }
    case 'Categories': {
      const options = target.elementData.predefinedCategories ?? [];
      return (texts) => ({ categories: texts.flatMap((text) => options.find(({ name }) => name === text.trim())?.id ?? []) });
    }
    default:
      throw failure('MIGRATION_NOT_AVAILABLE');
  }
}

const nameOfType = (id: number): ElementCategoryName | undefined => ELEMENT_CATEGORIES.find((category) => category.id === id)?.name;

/** Returns an option for each distinct text of a field, for a new Categories field, which has none yet. */
export function optionsFrom(source: ListElement, elementcategory: number): Partial<PredefinedCategory>[] | undefined {
  if (nameOfType(elementcategory) !== 'Categories') return undefined;
  const names = uniq([...entriesOf(source.listId).values()].flatMap((entry) => textsOf(entry, source).map((text) => text.trim())));
  return names.filter(Boolean).map((name, index) => ({ name, colorHex: categoryColors[index % categoryColors.length].colorHex }));
}

/** Fills a new field with the converted values of another one. Throws if none of them can be converted. */
export function convertValues(source: ListElement, target: ListElement, parameters: ConversionParameters): void {
  const convert = makeConversion(target, parameters);
  const filled = [...entriesOf(source.listId).values()].flatMap((entry) => {
    const texts = textsOf(entry, source);
    return texts.length ? [{ entry, values: convert(texts, entry) }] : [];
  });
  const fitting = filled.filter(({ values }) => values);
  if (filled.length && !fitting.length) throw failure('MIGRATION_FAILED');
  for (const { entry, values } of fitting) {
    writeEntry(entry.id, Object.fromEntries(Object.entries(values!).map(([suffix, value]) => [`${target.uuid}_${suffix}`, value])));
  }
}
