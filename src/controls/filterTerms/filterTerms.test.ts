import { beforeAll, expect, test, vi } from 'vitest';
import { ecMap } from '../../shared/testing/ecMap';
import '../../binding/testing/all';
import '../../collection/filters/listFilter';
import '../../collection/filters/listFilterService';
import '../../collection/filters/listFilterTerm';
import '../../collection/filters/modi';
import type { ListFilter, ListFilterTerm } from '../../collection/contracts';
import type { Injector } from '../../framework/injectables';
import { draw } from '../../framework/testing';
import { dateTimeFilterModi, filterTermModi } from '../../shared/constants/filters';
import { moment } from '../../shared/dateTime';
import type { ElementCategoryName } from '../../shared/records';
import '../../ui/testing/allWidgets';
import '../dateControlService';
import '../getDateFilterOptions';
import { controlInjector, makeField } from '../testing/controlKit';

const { EMPTY, EQUALS, LESS_OR_EQUAL, GREATER_OR_EQUAL, CONTAINS_CURRENT_USER } = filterTermModi;
let injector: Injector;

beforeAll(async () => {
  await import('virtual:tavrin:folder:/src/controls/filterTerms');
  injector = controlInjector({
    TavrinStore: {
      getEcMap: () => ecMap,
      users: () => ({ loadByIds: async () => [{ id: 3, fullname: 'Ada' }] }),
      entries: () => ({ loadViaUUID: async () => [] }),
      entry: () => ({ load: () => Promise.reject(new Error('gone')) }),
    },
    CollectionService: {
      getFilter: () => null,
      getElements: () => [],
      getList: () => null,
      onSelectedFilterChanged: () => () => {},
      getIconClassNamesForListElement: () => 'icon',
    },
    TavrinUiSelectDialog: (parameters: object) => parameters,
    tavrinLazyLoad: { makeDialog: () => (parameters: object) => parameters },
    ShortcutService: { isGlobalSearch: () => false },
  });
  (injector as any).loadNewModules(['tavrin.collection', 'tavrin.controls.filter']);
});

const findModus = (serverName: string) =>
  Object.values(injector.get('ListFilterTermModus').MODI).find((modus) => modus.serverName === serverName)!;

/** Shows the terms of a filter. `listener` counts the notifications about changes. */
function show(names: ElementCategoryName[], values: object = {}, field: object = {}) {
  const filter: ListFilter = new (injector.get('ListFilter'))(1);
  const elements = names.map((name) => makeField(name, field));
  const terms = filter.addTerms(elements);
  Object.assign(terms[0], values);
  const listener = vi.fn();
  filter.onChange(listener);
  const page = draw(
    injector,
    '<div><tavrin-filter-terms filter="filter" list="list" list-elements="elements"></tavrin-filter-terms></div>',
    {
      filter,
      elements,
      list: { id: 1 },
    },
  );
  const editor = page.element.find('[ng-switch] > *').first().children().first().scope() as any;
  return {
    ...page,
    filter,
    terms,
    listener,
    editor,
    list: page.element.find('.tavrin-filter-terms').scope() as any,
    type(text: string) {
      const input = page.element.find('input[type=text]')[0] as HTMLInputElement;
      input.value = text;
      input.dispatchEvent(new Event('input', { bubbles: true }));
      page.digest();
    },
  };
}

const today = moment('2024-05-10T15:00');
const modus = (serverName: string) => (at: ReturnType<typeof show>) => {
  at.list.selectFilterModus(at.terms[0], findModus(serverName), false);
  at.digest();
};
type Step = (at: ReturnType<typeof show>) => void;

test.each<[ElementCategoryName, stored: object, what: string, Step | null, after: object, active: boolean]>([
  ['Textfield', {}, 'a new term', null, { text: '' }, false],
  ['Textfield', {}, 'typing', (at) => at.type('a'), { text: 'a' }, true],
  ['Textfield', {}, 'asking for empty ones', modus(EMPTY), { text: '' }, true],
  ['Textfield', { modus: 'EMPTY', active: true }, 'comparing again without a text', modus(EQUALS), { text: '' }, false],
  ['Link', { link: 'a', active: true }, 'clearing', (at) => at.editor.clearFilterLink(), { link: '' }, false],
  ['Checkbox', {}, 'a new term', null, {}, false],
  ['Checkbox', {}, 'a choice', (at) => at.element.find('button, [role=button]').last().trigger('click'), { checked: 'notSelected' }, true],
  [
    'Checkbox',
    { checked: 'selected', active: true },
    'the same choice again',
    (at) => at.editor.choose('selected'),
    { checked: undefined },
    false,
  ],
  ['Hierarchy', {}, 'a new term', null, {}, false],
  ['Hierarchy', {}, 'a choice', (at) => at.editor.setHierarchyLevel(at.editor.hierarchyLevelOptions[0]), { level: 0 }, true],
  ['Hierarchy', { level: 2, active: true }, 'clearing', (at) => at.editor.setHierarchyLevel(null), { level: undefined }, false],
  ['Number', { modus: GREATER_OR_EQUAL }, 'typing', (at) => at.type('1,5'), { numberFrom: '1.5', numberTo: null }, true],
  [
    'Number',
    { modus: GREATER_OR_EQUAL, numberFrom: 5 },
    'turning it round',
    modus(LESS_OR_EQUAL),
    { numberFrom: null, numberTo: '5' },
    true,
  ],
  [
    'Number',
    { modus: GREATER_OR_EQUAL, numberFrom: 5 },
    'turning it round behind nonsense',
    (at) => {
      at.type('x');
      modus(LESS_OR_EQUAL)(at);
    },
    { numberFrom: null, numberTo: '5' },
    true,
  ],
  ['Number', { modus: LESS_OR_EQUAL, numberTo: 5 }, 'asking for the same', modus(EQUALS), { numberFrom: '5', numberTo: '5' }, true],
  ['Number', { modus: EQUALS, numberFrom: 5, numberTo: 5, active: true }, 'typing nonsense', (at) => at.type('x'), { numberFrom: 5 }, true],
  [
    'Number',
    { modus: EQUALS, numberFrom: 5, numberTo: 5, active: true },
    'typing what only begins with a number',
    (at) => {
      for (const text of ['1', '1:', '1:30']) at.type(text);
    },
    { numberFrom: '5' },
    true,
  ],
  ['Date', {}, 'from … to …', (at) => at.editor.setDateFilterType({ dateType: dateTimeFilterModi.CUSTOM }), {}, false],
  [
    'Date',
    { dateType: dateTimeFilterModi.CUSTOM },
    'setting the end',
    (at) => at.editor.customDateHandler.dateTo.edit({ date: today }),
    { dateTo: today.format('YYYY-MM-DD') },
    true,
  ],
  ['Created_at', {}, 'today', (at) => at.editor.setDateFilterType({ dateType: dateTimeFilterModi.TODAY }), {}, true],
  [
    'Categories',
    { filterCategories: [1], active: true },
    'taking the last one',
    (at) => at.editor.toggleFilteredCategory({ id: 1 }),
    { filterCategories: [] },
    false,
  ],
  ['Categories', {}, 'asking for empty ones', modus(EMPTY), {}, true],
  ['Persons', {}, 'adding', (at) => at.editor.addFilterPerson({ id: 4 }), { filterPersons: [4] }, true],
  ['Persons', { modus: CONTAINS_CURRENT_USER }, 'adding', (at) => at.editor.addFilterPerson({ id: 4 }), { filterPersons: [] }, true],
  [
    'References',
    { filterReferences: ['a'] },
    'removing',
    (at) => at.editor.removeFilterReference({ uuid: 'a' }),
    { filterReferences: [] },
    false,
  ],
  ['Subentries', {}, 'a new term', null, {}, false],
])('%s with %j, after %s', (name, stored: any, _what, step, after, active) => {
  const values = stored.modus ? { ...stored, modus: findModus(filterTermModi[stored.modus as 'EMPTY'] ?? stored.modus) } : stored;
  const at = show([name], values);
  step?.(at);
  expect(at.terms[0]).toMatchObject(after);
  expect(at.terms[0].active).toBe(active);
  at.release();
});

test('the hierarchy editor writes its five values together, after the user has stopped', async () => {
  const { terms, listener, editor, release } = show(['Subentries']);
  editor.handleSelectConnectedResult({ connected: true });
  editor.handleSelectAncestorResult({ uuid: 'parent' });
  await vi.waitFor(() => expect(listener).toHaveBeenCalledTimes(1));
  expect(terms[0]).toMatchObject({ lower: 0, upper: 9, connected: null, ancestorUuid: 'parent', includeAncestor: true, active: true });
  release();
});

test('the last term cannot be removed; removing an inactive term notifies nobody, but deactivating one does', () => {
  const { filter, terms, listener, list, digest, element, release } = show(['Textfield', 'Link'], { text: 'a', active: true });
  list.removeFilterTerm(terms[1]);
  expect(listener).not.toHaveBeenCalled();
  list.removeFilterTerm(terms[0]);
  digest();
  expect([filter.findTerms(), element.find('.tavrin-filter-term').length]).toEqual([[terms[0]], 1]);

  list.selectFilterModus(terms[0], terms[0].modus, false);
  expect(listener).not.toHaveBeenCalled();
  list.selectFilterModus(terms[0], terms[0].modus, true);
  terms[0].text = '';
  list.selectFilterModus(terms[0], findModus(EQUALS), true);
  expect([listener.mock.calls.length, terms[0].active]).toEqual([2, false]);

  list.filterOperator$.setValue(injector.get('ListFilterOperators').OR);
  expect([filter.getTermTree().operator.serverName, listener.mock.calls.length]).toEqual(['OR', 3]);
  release();
});

test('fifteen categories are shown at first, and removed ones only while they are selected', () => {
  const predefinedCategories = [...Array(20).keys()].map((id) => ({
    id,
    uuid: `c${id}`,
    name: `Name ${id}`,
    deprecated_at: id < 2 ? 'then' : null,
  }));
  const { editor, release } = show(['Categories'], { filterCategories: [1] }, { elementData: { predefinedCategories } });
  const shown = () => editor.filteredCategories$.getValue().map(({ id }: any) => id);
  expect([shown().length, shown()[0]]).toEqual([15, 1]);
  editor.showMoreCategories();
  expect(shown()).toHaveLength(19);
  editor.query$.setValue('NAME 1');
  expect(shown()).toEqual([1, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19]);
  release();
});

test("a new term offers the comparisons of its field's type, also negated", () => {
  const elements = [makeField('Textfield'), makeField('Created_at')];
  const { options } = injector.get('AddFilterTermDialog')({ elements }) as any;
  expect(options.map(({ group }: any) => group)).toEqual(['default', 'static']);

  const filterTerm = { MODI: [findModus(EQUALS), findModus(EMPTY)], modus: findModus(EMPTY), negated: true } as unknown as ListFilterTerm;
  const dialog = injector.get('SelectFilterModusDialog')({ filterTerm }) as any;
  expect(dialog.options.map(({ key }: any) => key)).toEqual([EQUALS, EMPTY, `${EQUALS}Negated`, `${EMPTY}Negated`]);
  expect(dialog.initialOption.key).toBe(`${EMPTY}Negated`);
});
