/*
 * Converts the values of one field to another type by way of text. Each entry's value is written
 * out as a list of texts, and a converter made for the target type reads them back into values
 * keyed by part. A preview that counts losses and the conversion that writes the new field run
 * through the same steps. The converter is made once from the texts of all entries, because the
 * number format and unit are derived from the whole column. Numbers and dates are also read and
 * written according to the caller's settings.
 */
import { uniq } from 'lodash-es';
import { timeFormats } from '../../src/shared/constants/formats';
import { categoryColors } from '../../src/shared/constants/lists';
import { ELEMENT_CATEGORIES, type ElementCategoryName, type ListElement, type PredefinedCategory } from '../../src/shared/records';
import { getDateDisplayString } from '../../src/shared/utils/dates/dates';
import { findDateOrder, readWrittenDate } from '../../src/shared/utils/dates/readDates';
import { getEntryValue, type ValuePart } from '../../src/shared/utils/entries/entryValue';
import { toNumberInput } from '../../src/shared/utils/numbers';
import { findDecimalFormat, findUnit, readWrittenNumber } from '../../src/shared/utils/readNumbers';
import { getUserSettingsWithDefaults } from '../../src/shared/utils/settings';
import { splitNames } from '../../src/shared/utils/splitNames';
import { readYesNo } from '../../src/shared/utils/yesNo';
import { userIdsOf } from '../access/accesses';
import { toUsers } from '../auth/people';
import { caller } from '../http/caller';
import { describedFailure } from '../http/errors';
import { defaultName } from '../lists/defaultNames';
import type { NewElement } from '../lists/elementChanges';
import { categoryOf } from '../lists/elements';
import { copiedFields } from './fields';
import { entriesOf, type StoredEntry, searchTextOf, writeEntry } from './store';
import { isEmptyValue } from './values';

/**
 * Matters only when the target is a date field. Missing parts default to `day` and `no_time`.
 */
export interface ConversionParameters {
  /** Which part of a written date comes first. */
  dateFormat?: 'month' | 'day' | 'year';
  /** "no_time", or a pattern. */
  timeFormat?: string;
}

/**
 * A function and not a constant, because the settings belong to whoever is calling at the moment.
 */
const settings = () => getUserSettingsWithDefaults({ userSettings: caller().user?.settings });

/**
 * An unknown id gives undefined, which `makeConversion` rejects like a type that cannot be
 * converted.
 */
const nameOfType = (id: number): ElementCategoryName | undefined => ELEMENT_CATEGORIES.find((category) => category.id === id)?.name;

/** Returns the value of a field as texts, one for each option or person. */
function textsOf(entry: StoredEntry, element: ListElement): string[] {
  const at = <Part extends ValuePart>(part: Part) => getEntryValue(entry, element, part);
  const filled = (text: unknown) => (isEmptyValue(text) ? [] : [String(text)]);
  switch (categoryOf(element).name) {
    case 'Textfield':
      return filled(searchTextOf(entry, element));
    case 'Number':
      return filled(toNumberInput(at('number'), settings().decimalFormat));
    case 'Formula':
      // A numeric result is written in the user's decimal format, like a Number field; other
      // results are passed on as they are.
      return filled(typeof at('value') === 'number' ? toNumberInput(at('value'), settings().decimalFormat) : at('value'));
    case 'Link':
      return filled(at('link'));
    case 'Checkbox':
      // An unticked box is a value and yields a text. Only null and undefined yield none.
      return at('checked') === null || at('checked') === undefined ? [] : [defaultName(at('checked') ? 'Yes' : 'No')];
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
      // Ids whose option no longer exists are dropped, because `flatMap` flattens the empty array
      // away.
      return ((at('categories') ?? []) as number[]).flatMap((id) => options.find((option) => option.id === id)?.name ?? []);
    }
    case 'Persons':
      return toUsers((at('persons') ?? []) as number[]).map(({ displayname }) => displayname);
    // Other types yield no texts, so converting from them finds nothing to convert and writes
    // nothing.
    default:
      return [];
  }
}

/**
 * Undefined makes the text a misfit. Only whether `timeFormat` is `no_time` matters here; which
 * pattern it holds does not change how the text is read.
 */
function toDate(text: string, { dateFormat = 'day', timeFormat = 'no_time' }: ConversionParameters) {
  const date = readWrittenDate(text, { order: dateFormat, timezone: caller().user?.timezone });
  // without a format for times, they would be lost
  return date?.hasTime && timeFormat === 'no_time' ? undefined : date;
}

/** Finds out how the texts of a field write dates, as imports do. Without a time, times are not asked for. */
export function findWrittenFormat(source: ListElement): Required<ConversionParameters> {
  const texts = [...entriesOf(source.listId).values()].flatMap((entry) => (entry.deprecated_at ? [] : textsOf(entry, source)));
  // Decided from all texts together, since one such as 03/04/2026 can be read with either the day
  // or the month first.
  const order = findDateOrder(texts, settings().dateFormat);
  const times = texts.filter((text) => readWrittenDate(text, { order })?.hasTime);
  // One time with "am" or "p.m." is enough to choose the 12-hour clock for the whole field.
  const clock = times.some((text) => /[ap]\.?m/i.test(text)) ? timeFormats.CLOCK_12 : timeFormats.CLOCK_24;
  return { dateFormat: order, timeFormat: times.length > 0 ? clock : 'no_time' };
}

/** The converted value, and the texts that are not part of it because they do not fit. */
interface Converted {
  /**
   * Keyed by the part of the value, for example { number: 5 }. Null if nothing fits; otherwise
   * there can still be misfits beside the values.
   */
  values: Record<string, unknown> | null;
  misfits: string[];
}
type Convert = (texts: string[]) => Converted;

/** Converts the first text, to a field that holds one value. */
const convertOne =
  (read: (text: string) => object | undefined): Convert =>
  ([text]) => {
    // Needs at least one text, which `convertAll` ensures by leaving out entries without any.
    const values = read(text);
    return values ? { values: { ...values }, misfits: [] } : { values: null, misfits: [text] };
  };

/** Converts each text to the id of a record. */
function convertNames(part: 'persons' | 'categories', names: readonly string[], find: (name: string) => number | undefined): Converted {
  // Tests for undefined and not for a falsy id, because the preview in `findMisfits` numbers
  // options from 0. Repeated names give their id once.
  const ids = uniq(names.flatMap((name) => find(name) ?? []));
  // If only "Open" is known, "Open" and "Later" give the id of "Open" as value and "Later" as
  // misfit.
  return { values: ids.length > 0 ? { [part]: ids } : null, misfits: names.filter((name) => find(name) === undefined) };
}

/** Returns the conversion from text to a type of field. `column` contains the texts of all entries. */
function makeConversion(
  target: Pick<ListElement, 'elementcategory' | 'elementData' | 'listId'>,
  column: readonly string[],
  parameters: ConversionParameters,
): Convert {
  switch (nameOfType(target.elementcategory)) {
    case 'Textfield':
      // Several options or people become one text, such as "Ada, Ben", so nothing is ever a misfit
      // here.
      return (texts) => ({ values: { text: texts.join(', ') }, misfits: [] });
    case 'Link':
      return convertOne((link) => ({ link }));
    case 'Number': {
      // A text like 1.234 is ambiguous on its own, so the format is found from the whole column,
      // with the user's setting passed along.
      const format = findDecimalFormat(column, settings().decimalFormat);
      const unit = findUnit(column);
      return convertOne((text) => {
        // 0 is a valid result, so only undefined marks a text that cannot be read.
        const number = readWrittenNumber(text, format, target, unit);
        return number === undefined ? undefined : { number };
      });
    }
    case 'Checkbox':
      return convertOne((text) => {
        const checked = readYesNo(text);
        // False is a valid result too; a check for truthiness would count each "no" as lost.
        return checked === undefined ? undefined : { checked };
      });
    case 'Date':
      return convertOne((text) => toDate(text, parameters));
    case 'Persons': {
      // Looked up once for all entries, and limited to the users that `userIdsOf` returns for the
      // list.
      const people = toUsers(userIdsOf({ listId: target.listId }));
      const find = (text: string) => {
        const [person, ...others] = people.filter(({ displayname, username, email }) =>
          [displayname, username, email].some((name) => name?.toLowerCase() === text.trim().toLowerCase()),
        );
        // of several people with this name, any of them could be meant
        return others.length ? undefined : person?.id;
      };
      const isPerson = (text: string) => find(text) !== undefined;
      return (texts) =>
        convertNames(
          'persons',
          texts.flatMap((text) => splitNames(text, isPerson)),
          find,
        );
    }
    case 'Categories': {
      const options = target.elementData.predefinedCategories ?? [];
      // Unlike names of people, names of options must match in upper and lower case; only blanks
      // around the text are ignored.
      const find = (text: string) => options.find(({ name }) => name === text.trim())?.id;
      // For a field with a single choice, each text passes as one name. `optionsFrom` uses the
      // same condition on `multiple`, so the names it creates are split alike and found again.
      const isOption = (text: string) => target.elementData.multiple === false || find(text) !== undefined;
      return (texts) =>
        convertNames(
          'categories',
          texts.flatMap((text) => splitNames(text, isOption)),
          find,
        );
    }
    default:
      throw describedFailure('MIGRATION_NOT_AVAILABLE', 'ERRORS.FIELD_NOT_CONVERTED');
  }
}

/** Returns an option for each distinct name in the texts of a field, for a new Categories field, which has none yet. */
export function optionsFrom(
  source: ListElement,
  { elementcategory, elementData }: Pick<NewElement, 'elementcategory' | 'elementData'>,
): Partial<PredefinedCategory>[] | undefined {
  if (nameOfType(elementcategory) !== 'Categories') return undefined;
  // Includes archived entries, since `convertAll` converts these as well and needs options for
  // them.
  const texts = [...entriesOf(source.listId).values()].flatMap((entry) => textsOf(entry, source));
  const names = uniq(texts.flatMap((text) => splitNames(text, () => elementData?.multiple === false)));
  // Empty names get no option. Colors repeat once they run out: with 8 colors, the ninth name
  // would get the first color again.
  return names.filter(Boolean).map((name, index) => ({ name, colorHex: categoryColors[index % categoryColors.length].colorHex }));
}

function convertAll(source: ListElement, target: Parameters<typeof makeConversion>[0], parameters: ConversionParameters) {
  const filled = [...entriesOf(source.listId).values()].flatMap((entry) => {
    const texts = textsOf(entry, source);
    return texts.length ? [{ entry, texts }] : [];
  });
  // Called even if no entry has a text, so an unsupported type is rejected for an empty field too.
  const convert = makeConversion(
    target,
    filled.flatMap(({ texts }) => texts),
    parameters,
  );
  return filled.map(({ entry, texts }) => ({ entry, ...convert(texts) }));
}

/** Counts the values that a conversion would lose, without changing anything. */
export function findMisfits(
  source: ListElement,
  { elementcategory, elementData }: Pick<NewElement, 'elementcategory' | 'elementData'>,
  parameters: ConversionParameters,
) {
  // An empty list of options counts as none given, and the options are then derived from the
  // texts.
  const given = elementData?.predefinedCategories?.length
    ? elementData.predefinedCategories
    : optionsFrom(source, { elementcategory, elementData });
  // new options have no ids yet
  const predefinedCategories = given?.map((option, index) => ({ ...option, id: index })) as PredefinedCategory[] | undefined;
  // Stands in for a field that does not exist yet, with just the properties that `makeConversion`
  // reads.
  const target = {
    listId: source.listId,
    elementcategory,
    elementData: { ...elementData, predefinedCategories },
  };
  const all = convertAll(source, target, parameters);
  const converted = all.filter(({ entry }) => !entry.deprecated_at);
  // One text per entry, so an entry with the misfits "A" and "B" adds "A, B" and counts once.
  const lost = converted.flatMap(({ misfits }) => (misfits.length > 0 ? [misfits.join(', ')] : []));
  // the conversion itself includes archived entries
  const hasFittingValues = all.some(({ values }) => values);
  return { total: converted.length, count: lost.length, examples: uniq(lost).slice(0, 3), hasFittingValues };
}

/** Fills a new field with the converted values of another one. Throws if none of them can be converted. */
export function convertValues(source: ListElement, target: ListElement, parameters: ConversionParameters): void {
  const converted = convertAll(source, target, parameters);
  const fitting = converted.filter(({ values }) => values);
  // A source without any values is no failure; the new field just stays empty.
  if (converted.length && !fitting.length) throw describedFailure('MIGRATION_FAILED', 'ERRORS.FIELD_NOT_CONVERTED');
  copiedFields().add(target.uuid);
  for (const { entry, values } of fitting) {
    // The part becomes the suffix of the key, so { number: 5 } is stored under the target's uuid
    // followed by `_number`. Entries that fit in part keep what fits.
    writeEntry(entry.id, Object.fromEntries(Object.entries(values!).map(([suffix, value]) => [`${target.uuid}_${suffix}`, value])));
  }
}
