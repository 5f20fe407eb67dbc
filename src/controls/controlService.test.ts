import { expect, test } from 'vitest';
import { moment } from '../shared/dateTime';
import type { ElementCategoryName } from '../shared/records';
import './controlService';
import { controlInjector, makeField } from './testing/controlKit';

const service = controlInjector().get('ControlService');
const noon = '2024-05-01T10:00:00.000Z';

test.each<[ElementCategoryName, object, object, boolean]>([
  ['Textfield', { text: 'a', textType: 'html' }, { text: 'a', textType: 'markdown' }, true],
  ['Number', { number: 1 }, { number: 1 }, false],
  ['Number', { number: 0 }, { number: null }, true],
  ['Formula', {}, {}, true],
  ['Date', { date: noon }, { date: moment(noon) }, false],
  ['Date', { date: noon }, { date: null }, true],
  ['Date', { date: noon }, { date: noon, hasTime: false }, false],
  ['Date', { date: noon, duration: null }, { date: noon }, true],
  ['Date', { date: noon, endDate: null }, { date: noon, endDate: '2024-05-02' }, true],
  ['Categories', { categories: [2, 1] }, { categories: [1, 2] }, true],
  ['Categories', {}, { categories: [] }, true],
  ['Persons', { persons: [1] }, { persons: [1] }, false],
  ['Dependencies', { references: ['x'] }, { references: ['x'], milestone: true }, true],
])('%s: from %j to %j is a change: %s', (name, before, after, isChange) => {
  const field = makeField(name);
  const entry = (values: object) => Object.fromEntries(Object.entries(values).map(([suffix, value]) => [`${field.uuid}_${suffix}`, value]));
  expect(service.isControlDirty(field, entry(before), entry(after))).toBe(isChange);
});

test('a control writes only values that users can enter, not derived ones', () => {
  const [text, date, categories] = (['Textfield', 'Date', 'Categories'] as const).map((name) => makeField(name));
  expect(service.getKeysToStore(text)).toEqual(['field-textfield_text', 'field-textfield_textType']);
  expect(service.getKeysToStore(date).toSorted()).toEqual(
    ['date', 'duration', 'endDate', 'hasTime'].map((suffix) => `field-date_${suffix}`),
  );
  expect(service.getKeysToStore(categories)).toEqual(['field-categories_categories']);
  expect(service.getElementKeys({ 'field-categories_categories_sort': [], id: 1 } as object, categories)).toEqual([
    'field-categories_categories_sort',
  ]);
  expect(service.isControlDirty(makeField('Created_by'), { created_by: 1 }, { created_by: 2 })).toBe(true);
});

test('clears the compiled views of the given fields only', () => {
  const kept = { EDIT: 'compiled' };
  service.controlCache[3] = kept;
  service.controlCache[1] = kept;
  service.init([{ id: 1 }, { id: 2 }] as never);
  expect(service.controlCache).toEqual({ 1: {}, 2: {}, 3: kept });
});
