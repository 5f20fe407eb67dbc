/*
 * Tests the state and the title handling of the collection service through an injector with
 * stubbed dependencies, and finally the directive that draws a title on a page. The service is
 * created once and shared, so a view, filter or list of visible entries set in one test is still
 * there in the next. The fixtures build fields named after their category, which the stubs use to
 * form value keys and look up categories.
 */
import { expect, test, vi } from 'vitest';
import '../binding/testing/all';
import { ObservableValue } from '../binding/observableValue';
import { draw, testInjector } from '../framework/testing';
import { categoryOf, makeElement, makeEntry } from '../shared/testing/listFixture';
import { ChangeCallbackMixin } from '../shared/utils/changeCallback';
import './collectionService';
import './views/displayString';

const names = ['Textfield', 'Categories', 'Date', 'Checkbox', 'Number', 'Subentries', 'Files'] as const;
const [title, labels, date, done, amount, nesting, files] = names.map((name) => makeElement(name));
const elements = [title, labels, date, done, amount, nesting, files];
/**
 * Subentries has no suffix because the service decides about that category by its path and
 * references, not by a primary key.
 */
const suffixes: Record<string, string> = {
  Textfield: 'text',
  Categories: 'categories',
  Date: 'date',
  Checkbox: 'checked',
  Number: 'number',
  Files: 'files',
};

const injector = testInjector({
  modules: ['tavrin.collection', 'tavgular'],
  provide: {
    ControlService: { getPrimaryKey: ({ uuid, name }: any) => `${uuid}_${suffixes[name]}` },
    TavrinRest: {},
    highlightMultipleFilter: () => '',
    TavrinStore: { getEcMap: () => Object.fromEntries(names.map((name) => [categoryOf(name).id, categoryOf(name)])) },
    utils: { getListEntryNameForList: ({ list }: any) => list?.itemName || 'Entry', sanitizeHTML: (html: string) => html },
  },
});
const service = injector.get('CollectionService');
/**
 * Has just enough to pass as a filter or as a view: onChange and triggerChange from the mixin, and
 * a list id.
 */
const followed = () => ({ ...ChangeCallbackMixin(), listId: 1 }) as any;

test('subscribers are notified when another filter or view is selected and when it changes, but not about the previous one', () => {
  // The methods are taken off the service and called on their own, which works only as long as
  // they do not use "this".
  for (const [set, follow] of [
    [service.setFilter, service.onSelectedFilterChanged],
    [service.setView, service.onSelectedViewChanged],
  ] as const) {
    const [old, current] = [followed(), followed()];
    set(old);
    const listener = vi.fn();
    const stop = follow(listener);
    set(current);
    current.triggerChange();
    old.triggerChange();
    set(null);
    // The three calls come from selecting the current value, from its own change and from
    // selecting null. The change of the old value is missing because its subscription ended when
    // it was replaced.
    expect(listener.mock.calls).toEqual([[current], [current], [null]]);
    stop();
  }
});

test('selecting the same filter again changes nothing, and neither does selecting none twice', () => {
  const filter = followed();
  service.setFilter(filter);
  const listener = vi.fn();
  service.onSelectedFilterChanged(listener);
  const complained = vi.spyOn(console, 'error').mockImplementation(() => {});
  service.setFilter(filter);
  service.setFilter(undefined as any);
  // The refused undefined leaves the filter of list 1 in place, and asking for list 2 gives null
  // instead of a filter that belongs elsewhere.
  expect([service.getFilterFor({ listId: 1 }), service.getFilterFor({ listId: 2 })]).toEqual([filter, null]);
  expect(listener).not.toHaveBeenCalled();
  expect(complained).toHaveBeenCalledWith('Calling setFilter with undefined is not supported.');
  complained.mockRestore();
});

test('the neighbours of an entry are the visible ones', () => {
  const [a, b, hidden] = [1, 2, 3].map((id) => makeEntry(id));
  service.setVisibleEntries([a, b]);
  // An entry that is not visible has position -1, so its next entry is the one at 0, which is a.
  // Its previous one would be at -2, which gives null.
  expect([a, b, hidden].map(service.getNextEntry)).toEqual([b, null, a]);
  expect([a, b, hidden].map(service.getPreviousEntry)).toEqual([null, a, null]);

  // The new uuid differs from that of the former view, which empties the visible entries, so a is
  // no longer found.
  service.setView({ uuid: 'calendar', onChange: () => () => {} } as any);
  expect(service.indexOfEntry(a)).toBe(-1);
});

test("an entry is named by its title, or else by its list's word for an entry", () => {
  const nameOf = (text: string | null, id?: number | null, options?: object) => service.getDisplayStringContainer(text, id, options);
  expect(nameOf('', 17)).toEqual({ displayString: 'Entry 17', isDefault: true });
  expect(nameOf(null, null, { list: { itemName: 'Song' } })).toEqual({ displayString: 'Song', isDefault: true });
  expect(nameOf('a{{b}}<c>&amp;', 1)).toEqual({ displayString: 'a[[b]]&lt;c&gt;&amp;', isDefault: false });
  expect(nameOf('a{{b}}<c> &amp; &lt;d&gt;', 1, { escapeHtmlAndAngular: false }).displayString).toBe('a{{b}}<c> & <d>');
  // With a limit of 40, shortening keeps 37 characters and adds an ellipsis.
  expect(nameOf('x'.repeat(60), 1, { maxLength: 40 }).displayString).toBe(`${'x'.repeat(37)}…`);
});

test('non-empty fields include 0 and false, and on request exclude dates without a time', () => {
  const entry = makeEntry(1, {
    ...{ Textfield_text: '', Categories_categories: [], Date_date: '2024-01-01', Date_hasTime: false },
    ...{ Checkbox_checked: false, Number_number: 0, Subentries_references: ['x'] },
  });
  // The empty string and the empty array drop out, while the date counts even without a time.
  expect(service.getNonEmptyElements(elements, entry)).toEqual([date, done, amount, nesting]);
  const strict = { requireTimeForDate: true, checkReferencesForSubentries: false };
  // The date now drops out because its hasTime is false, and the subentries because their
  // references are no longer looked at.
  expect(service.getNonEmptyElements(elements, entry, strict)).toEqual([done, amount]);
  expect(service.getIconClassNamesForListElement(amount)).toBe('tvi tvi-number');
});

test('a typed title sets the categories that it mentions', () => {
  const options = [
    { id: 1, name: 'Urgent' },
    { id: 2, name: 'Next Week' },
    { id: 3, name: 'Old', deprecated_at: '2020-01-01' },
  ];
  // Without chosen categories there is no entry, so the values are for a new one and must include
  // created_at.
  const valuesOf = (text: string, multiple = true, chosen?: number[]) => {
    const field = { ...labels, elementData: { predefinedCategories: options, multiple } as any };
    const listEntry = chosen && makeEntry(1, { Categories_categories: chosen });
    const values: any = service.getListEntryUpdateOrCreateParams({ text, list: {} as any, listElements: [title, field], listEntry });
    expect([values.updated_at, Boolean(values.created_at)]).toEqual([expect.any(String), !chosen]);
    return [values[`${title.uuid}_text`], values[`${labels.uuid}_categories`]];
  };
  expect(valuesOf(' Call client #urgent ')).toEqual(['Call client', [1]]);
  expect(valuesOf('Task #Urgent #urgent')).toEqual(['Task', [1]]);
  // A longer word that merely starts with a category's name is no mention, so "#urgentx" stays in
  // the title.
  expect(valuesOf('Fix #urgentx #urgent')).toEqual(['Fix #urgentx', [1]]);
  // Deprecated and unknown names stay in the text. "#nextweek" matches "Next Week" despite the
  // space, and its id 2 joins the chosen 1.
  expect(valuesOf('Plan #old #none #nextweek', true, [1])).toEqual(['Plan #old #none', [1, 2]]);
  // A field that takes a single category replaces the chosen one instead of adding to it.
  expect(valuesOf('Plan #nextweek', false, [1])).toEqual(['Plan', [2]]);
  // Category 1 is already chosen, so the mention leaves the title but no categories are written.
  expect(valuesOf('Plan #urgent', true, [1])).toEqual(['Plan', undefined]);
});

test('a title on the page follows its entry and shows user input as text', () => {
  const title$ = ObservableValue('<b>x</b>');
  const { element, digest, release } = draw(injector, '<span tavrin-display-string display-string="title$" list-entry-id="17"></span>', {
    title$,
  });
  expect([element.text(), element.hasClass('tavrin-displaystring')]).toEqual(['<b>x</b>', true]);
  title$.setValue('');
  digest();
  expect([element.text(), element[0].className.includes('tavrin-displaystring-default')]).toEqual(['Entry 17', true]);
  release();
});
