import { decimalFormats } from '../../src/shared/constants/formats';
import { languages } from '../../src/shared/constants/languages';
import { CODES, type List, type ListElement, type ListEntry, type ReferencedEntry } from '../../src/shared/records';
import { getDateDisplayString, getEndDate } from '../../src/shared/utils/dates/dates';
import { getTimezoneName } from '../../src/shared/utils/dates/timezones';
import { getEntryValue, type ValuePart } from '../../src/shared/utils/entries/entryValue';
import { getFormattedNumberText } from '../../src/shared/utils/numbers';
import { getLocalizedUserSettings } from '../../src/shared/utils/regionalSettings';
import { isFormattedText, toPlainLines } from '../../src/shared/utils/texts/htmlToLines';
import { ownerOf } from '../access/rights';
import type { StoredUser } from '../db/tables';
import { caller } from '../http/caller';
import { defaultName } from '../lists/defaultNames';
import { categoryOf } from '../lists/elements';

/** By default, dates and numbers have the caller's formats. */
export interface TextStyle {
  /** The list of the entries. */
  list: List;
  dateFormat?: string;
  /** Names the time zone after each time, for readers who may be in another one. */
  withTimezone?: boolean;
  /** Texts keep their markup. */
  withMarkup?: boolean;
  /** For files that an import can read: with all decimals and lines, and with the end of a date instead of its duration in words. */
  isExact?: boolean;
}

/** Visitors have told us their language, but no time zone. They are most likely in that of the list. */
function visitorOf(list: List): Pick<StoredUser, 'settings' | 'timezone'> {
  const { language } = caller();
  const known = languages[language.slice(0, 2).toLowerCase()] ?? languages.en;
  return { settings: getLocalizedUserSettings(known.key, [language]), timezone: ownerOf(list)?.timezone ?? null };
}

/** An import recognizes a formatted text by its first element, which texts from other programs can lack. */
const toMarkup = (text: string, textType: unknown) =>
  textType === CODES.textTypes.HTML && /[<&]/.test(text) && !isFormattedText(text) ? `<div>${text}</div>` : text;

/** Converts the field values of an entry in a response to text; empty fields give an empty text. */
export function makeValueTexts({ list, dateFormat, withTimezone = false, withMarkup = false, isExact = false }: TextStyle) {
  const { settings, timezone } = caller().user ?? visitorOf(list);
  const userSettings = { ...settings, ...(dateFormat ? { dateFormat } : {}) };
  const decimalFormat = Number(userSettings.decimalFormat) || decimalFormats.DECIMAL_POINT;

  const dateText = (
    startDate: string | null | undefined,
    more: { endDate?: string | null; duration?: string | null; hasTime?: boolean | null },
  ) => {
    const text = getDateDisplayString({ startDate, ...more, timezone, userSettings }) ?? '';
    return text && more.hasTime && withTimezone ? `${text} (${getTimezoneName(timezone)})` : text;
  };
  const titles = (entries: readonly ReferencedEntry[] = []) =>
    entries
      .flatMap((entry) => ('ACCESS_DENIED' in entry && entry.ACCESS_DENIED ? [] : (entry.displayString ?? '') || defaultName('Untitled')))
      .join(', ');

  const namesOf = <Value>(values: readonly Value[] | undefined, nameOf: (value: Value) => string) => (values ?? []).map(nameOf).join(', ');

  function textOf(element: ListElement, entry: ListEntry): string {
    const valueOf = <Part extends ValuePart>(part: Part) => getEntryValue(entry, element, part);
    const numberText = (number: number | null | undefined) =>
      getFormattedNumberText({
        number: number ?? null,
        decimalFormat,
        listElement: element,
        language: userSettings.language,
        isForFile: isExact,
      });
    switch (categoryOf(element).name) {
      case 'Textfield':
        if (withMarkup) return toMarkup(valueOf('text') ?? '', valueOf('textType'));
        return (isExact ? toPlainLines(valueOf('text') ?? '', valueOf('textType')) : valueOf('searchText')) ?? '';
      case 'Number':
        return numberText(valueOf('number'));
      case 'Formula':
        return numberText(valueOf('value'));
      case 'Link':
        return valueOf('link') ?? '';
      case 'Date': {
        const [date, duration, hasTime] = [valueOf('date'), valueOf('duration'), valueOf('hasTime')];
        if (!isExact || !date || !duration) return dateText(date, { endDate: valueOf('endDate'), duration, hasTime });
        const end = getEndDate({ listEntry: entry, listElement: element, timezone });
        return dateText(date, { endDate: end.isValid() ? end.toISOString() : null, hasTime });
      }
      case 'Checkbox':
        return defaultName(valueOf('checked') ? 'checked' : 'unchecked');
      case 'Categories':
        return namesOf(valueOf('categories_sort'), ({ name }) => name);
      case 'Persons':
        return namesOf(valueOf('persons_sort'), ({ displayname }) => displayname);
      case 'Files':
        return namesOf(valueOf('filesData'), ({ fileName }) => fileName);
      case 'References':
      case 'Subentries':
      case 'Dependencies':
        return titles(valueOf('references_sort'));
      case 'Created_at':
        return dateText(entry.created_at, { hasTime: true });
      case 'Updated_at':
        return dateText(entry.updated_at, { hasTime: true });
      case 'Deprecated_at':
        return dateText(entry.deprecated_at, { hasTime: true });
      case 'Created_by':
        return entry.created_by_displayname ?? '';
      case 'Updated_by':
        return entry.updated_by_displayname ?? '';
      case 'Deprecated_by':
        return (entry as Partial<ListEntry>).deprecated_by_displayname ?? '';
      default:
        return '';
    }
  }

  return { textOf, stampText: (stamp: string) => dateText(stamp, { hasTime: true }) };
}

/** Returns one line for each checklist: its name, then the items. */
export const checklistLines = ({ checklists }: Pick<ListEntry, 'checklists'>): string[] =>
  (checklists ?? []).flatMap(({ name, items }) => [name, ...items.map(({ checked, text }) => `[${checked ? 'x' : ' '}] ${text}`)]);
