import { expect, test } from 'vitest';
import { ELEMENT_CATEGORIES, type ListElement } from '../../../shared/records';
import { suggestFieldName } from './controlElement';
import { getCanvasMargin } from './layout';
import { buildFilter, buildTerm, normalizeBlocks, renameOptionsInRules, withElement, withMode, withNumber } from './rules';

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

test('rules on all pages follow the options of a question that were renamed, also if two have changed names', () => {
  const question = (elementId: number, titles: Record<string, string>) => ({
    ...{ key: `question ${elementId}`, type: 'multipleChoiceTextInput', elementId },
    options: Object.entries(titles).map(([key, title]) => ({ key, title, value: title })),
  });
  const rules = (...terms: [number, string][]) =>
    terms.map(([elementId, text], index) => ({
      ...{ key: `${index}`, action: { type: 'submitForm' as const } },
      filter: { OR: { TERMS: [{ elementId, text, modus: 'equals' as const }], AND: { TERMS: [{ elementId, text: 'Other' }] } } },
    }));
  const page = (key: string, ...terms: [number, string][]) => ({ key, title: key, controls: [], conditionalLogic: rules(...terms) });
  const colours = question(2, { a: 'Red' });
  const former = [question(1, { a: 'Red', b: 'Blue', c: 'Green' }), colours];
  const present = [question(1, { b: 'Red', a: 'Blue' }), colours];
  const pages = [page('one', [1, 'Red'], [2, 'Red']), page('two', [1, 'Blue'], [1, 'Green'], [1, 'Re'])];
  expect(renameOptionsInRules(pages, former, present)).toEqual([
    page('one', [1, 'Blue'], [2, 'Red']),
    page('two', [1, 'Red'], [1, 'Green'], [1, 'Re']),
  ]);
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
