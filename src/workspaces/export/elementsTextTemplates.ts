/*
 * Turns the value of a list field into plain text, with one template per field category. Callers
 * look up a template by category name and pass it the field and the entry. Most templates read a
 * part of the value through `partOf` and give an empty string where nothing is stored, while the
 * ones for creation, update and deprecation read the entry itself.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ListElement, ListEntry } from '../../shared/records';
import { getEntryValue, type ValuePart } from '../../shared/utils/entries/entryValue';
import { getFormattedNumberText } from '../../shared/utils/numbers';
import type { ElementsTextTemplates } from '../contracts';

interface Cell {
  element: ListElement;
  listEntry: ListEntry;
}

const partOf = <Part extends ValuePart>({ element, listEntry }: Cell, part: Part) => getEntryValue(listEntry, element, part);

/**
 * Entries marked as denied are dropped before their names are read, so these never reach the text.
 * An empty name becomes `untitled` but keeps its place: 'A' followed by an unnamed entry gives 'A,
 * ' by default.
 */
const referencesOf = (cell: Cell, untitled = '') =>
  (partOf(cell, 'references_sort') ?? [])
    .filter(({ ACCESS_DENIED }) => ACCESS_DENIED !== true)
    .map(({ displayString }) => displayString || untitled)
    .join(', ');

function categoriesOf(cell: Cell) {
  const categories = cell.element.elementData.predefinedCategories ?? [];
  // Follows the order of the ids in the entry. An id without a category adds nothing, because
  // `flatMap` flattens the empty array away: with categories 1 and 2, the ids 2, 9, 1 give 'C2,
  // C1'.
  return (partOf(cell, 'categories') ?? []).flatMap((id) => categories.find((category) => category.id === id)?.name ?? []).join(', ');
}

module('kelbro.list').factory(
  'ElementsTextTemplates',
  inject(
    ['$translate', 'AuthenticationService', 'ControlService', 'DateControlService'],
    ($translate, AuthenticationService, ControlService, DateControlService): ElementsTextTemplates => {
      function numberText(listElement: ListElement, number: number) {
        // Missing and unreadable numbers arrive here as NaN and must not be printed as such.
        if (Number.isNaN(number)) return '';
        return getFormattedNumberText({
          listElement,
          number,
          decimalFormat: AuthenticationService.getUserSettings().decimalFormat as number,
        });
      }
      // A missing value becomes the string 'null' or 'undefined', which parses to NaN.
      // `Number(null)` would give 0 and show a number that nobody entered.
      const decimalOf = (cell: Cell, part: 'number' | 'value') => Number.parseFloat(String(partOf(cell, part)));
      const timestampText = (startDate: string | null) =>
        (startDate && DateControlService.getDisplayString({ startDate, hasTime: true })) || '';

      return {
        // Only an exact `true` selects the text with its markup. Without options the searchable
        // text is used, so '<b>Milk</b>' is written as 'Milk'.
        Textfield: (cell) => partOf(cell, cell.options?.includeRichText === true ? 'text' : 'searchText') ?? '',
        Date(cell) {
          const startDate = partOf(cell, 'date');
          if (!startDate) return '';
          const endDate = partOf(cell, 'endDate');
          const duration = partOf(cell, 'duration');
          return DateControlService.getDisplayString({ startDate, endDate, duration, hasTime: partOf(cell, 'hasTime') }) ?? '';
        },
        Categories: categoriesOf,
        Persons: (cell) => (partOf(cell, 'persons_sort') ?? []).map(({ displayname }) => displayname).join(', '),
        Checkbox: (cell) => $translate.instant(partOf(cell, 'checked') ? 'CHECKED' : 'UNCHECKED'),
        Link: (cell) => partOf(cell, 'link') ?? '',
        // Takes the raw value under the field's primary key instead of going through `partOf`, and
        // leaves its wording to the service.
        Hierarchy: ({ element, listEntry }) =>
          ControlService.getDisplayStringForHierarchyValue(listEntry[ControlService.getPrimaryKey(element)] as string | null),
        References: (cell) => referencesOf(cell, $translate.instant('LIST_ENTRIES.UNTITLED_ENTRY')),
        Number(cell) {
          const number = decimalOf(cell, 'number');
          // Cuts towards zero without rounding: 12.9 becomes 12 and -12.9 becomes -12. NaN passes
          // through and ends as an empty text.
          return numberText(cell.element, cell.element.elementData.format?.name === 'integer' ? Math.trunc(number) : number);
        },
        // Not truncated here, unlike a number field.
        Formula: (cell) => numberText(cell.element, decimalOf(cell, 'value')),
        Files: (cell) => (partOf(cell, 'filesData') ?? []).map(({ fileName }) => fileName).join(', '),
        // Unnamed entries stay empty here, whereas `References` writes a translated placeholder
        // for them.
        Subentries: (cell) => referencesOf(cell),
        Dependencies: (cell) => referencesOf(cell),
        Created_at: ({ listEntry }) => timestampText(listEntry.created_at),
        Updated_at: ({ listEntry }) => timestampText(listEntry.updated_at),
        Deprecated_at: ({ listEntry }) => timestampText(listEntry.deprecated_at),
        Created_by: ({ listEntry }) => listEntry.created_by_displayname ?? '',
        Updated_by: ({ listEntry }) => listEntry.updated_by_displayname ?? '',
        Deprecated_by: ({ listEntry }) => listEntry.deprecated_by_displayname ?? '',
      };
    },
  ),
);
