/*
 * Checks the field templates and the table helpers of the PDF export without producing a PDF. The
 * templates come from an injector with stubbed services, and the helpers are called directly.
 */
import { expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import type { ListElement, ListEntry } from '../../shared/records';
import './elementsTextTemplates';
import { getChecklistsText, getShownElements, loadAllPages } from './pdf/listTable';

const hidden = { ACCESS_DENIED: true, displayString: 'Secret' };
/**
 * Covers a named, a denied and an unnamed entry at once. The expected texts show that the denied
 * one leaves no gap, while the unnamed one does.
 */
const references = { references_sort: [{ displayString: 'A' }, hidden, { displayString: '' }] };

// Each row holds the category, the field's settings, the stored parts and the expected text.
test.each<[string, object, object, string]>([
  ['Number', { format: { name: 'integer' } }, { number: 12.9 }, '12'],
  ['Number', { format: { name: 'integer' } }, { number: 'many' }, ''],
  ['Formula', { format: { name: 'integer' } }, { value: null }, ''],
  ['Textfield', {}, { text: '<b>Milk</b>', searchText: 'Milk' }, 'Milk'],
  ['Date', {}, { date: null }, ''],
  ['Checkbox', {}, {}, 'UNCHECKED'],
  ['Categories', { predefinedCategories: [1, 2].map((id) => ({ id, name: `C${id}` })) }, { categories: [2, 9, 1] }, 'C2, C1'],
  ['References', {}, references, 'A, LIST_ENTRIES.UNTITLED_ENTRY'],
  ['Subentries', {}, references, 'A, '],
])('the text of a %s field with %j and %j is %j', (category, elementData, values, text) => {
  // The empty service stubs suffice because no row reaches them: the only date is null, and that
  // template returns before formatting.
  const templates = testInjector({
    modules: ['kelbro.list'],
    provide: {
      $translate: { instant: (textId: string) => textId },
      AuthenticationService: { getUserSettings: () => ({ decimalFormat: 1 }) },
      ControlService: {},
      DateControlService: {},
    },
  }).get('ElementsTextTemplates');
  // Stored parts are keyed by field uuid and part name, so `number` of field 'f' becomes
  // 'f_number'.
  const listEntry = Object.fromEntries(Object.entries(values).map(([part, value]) => [`f_${part}`, value])) as ListEntry;
  expect(templates[category]!({ element: { uuid: 'f', elementData } as ListElement, listEntry })).toBe(text);
});

test('PDF columns: ordered fields first, then the rest by sort order, never a hidden one', () => {
  const elements = Object.entries({ a: 3, b: 1, c: 7, d: 0 }).map(([uuid, sortOrder]) => ({ uuid, sortOrder }));
  // The sort keys are 1 for 'c', 2 + 1 = 3 for 'b' and 2 + 3 = 5 for 'a'. The hidden 'd' still
  // counts in the length of the order.
  expect(getShownElements(elements, { elementOrder: ['d', 'c'], hiddenElements: ['d'] }).map(({ uuid }) => uuid)).toEqual(['c', 'b', 'a']);
});

test('PDF rows: checklists are written line by line, and pages are loaded until none is left', async () => {
  const items = [
    { text: 'tent', checked: true },
    { text: 'map', checked: false },
  ];
  expect(getChecklistsText([{ name: 'Pack', items }])).toBe('Pack\n[x] tent\n[ ] map');
  // Each page returns its own offset, so the result reveals which pages were requested. The one at
  // 1000 reports no more and ends the loop.
  const loadPage = vi.fn(async ({ skip }: { skip: number }) => ({ items: [skip], hasMore: skip < 1000 }));
  expect(await loadAllPages(loadPage)).toEqual([0, 500, 1000]);
});
