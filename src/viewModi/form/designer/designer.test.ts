import { expect, test } from 'vitest';
import { ELEMENT_CATEGORIES, type ListElement } from '../../../shared/records';
import { suggestFieldName } from './controlElement';
import { getCanvasMargin } from './layout';
import { buildFilter, buildTerm, normalizeBlocks, withElement, withMode, withNumber } from './rules';

const [text, number, checkbox] = ['Textfield', 'Number', 'Checkbox'].map(
  (name, index) => ({ id: index + 1, elementcategory: ELEMENT_CATEGORIES.find((category) => category.name === name)?.id }) as ListElement,
);

test('a number is stored under the bounds that its mode uses', () => {
  const equal = withNumber(withMode(buildTerm(number), number, 'equals', false), 5);
  const atLeast = withMode(equal, number, 'greater_or_equal', false);
  const atMost = withMode(atLeast, number, 'less_or_equal', true);
  const bounds = [equal, atLeast, atMost, withMode(atMost, number, 'empty', false)].map(
    ({ numberFrom, numberTo }) => `${numberFrom}..${numberTo}`,
  );
  expect(bounds).toEqual(['5..5', '5..null', 'null..5', 'null..null']);
});

test('a term for another field keeps its mode if possible, and loses the values of the previous field', () => {
  const contains = { ...buildTerm(text), negated: true, text: 'old' };
  const terms = [withElement(contains, number), withElement({ ...contains, modus: 'equals' }, checkbox), { ...contains, elementId: 99 }];
  const [{ filter }] = normalizeBlocks(
    [{ key: 'a', action: { type: 'submitForm' }, filter: buildFilter('OR', terms) }],
    [text, number, checkbox],
  );
  expect(filter).toEqual({
    OR: {
      TERMS: [
        { elementId: number.id, modus: 'less_or_equal', negated: false },
        { elementId: checkbox.id, modus: 'equals', negated: true, checked: 'selected' },
      ],
    },
  });
});

test('a new field is named after the first line of the title or the placeholder, up to 50 characters', () => {
  const controls = [{ title: 'One\nTwo' }, { title: '', placeholder: 'Hint' }, { title: '😀'.repeat(80) }, {}];
  expect(controls.map((control) => suggestFieldName({ key: 'a', type: 'textInput', ...control }))).toEqual([
    'One',
    'Hint',
    '😀'.repeat(50),
    '',
  ]);
});

test.each([
  [1200, 2, 255],
  [800, 3, 145],
  [400, 2, 0],
  [1200, 1, 0],
])('in %i pixels %i pages get a margin of %i', (width, pages, margin) => {
  expect(getCanvasMargin(width, pages)).toBe(margin);
});
