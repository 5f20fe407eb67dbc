/*
 * Checks the pure helpers of the designer: how terms of rules change with their field and mode,
 * how rules follow renamed options, how a field gets its name and how wide the canvas margin is.
 * The tests pass small literal objects and compare the results, so no injector or DOM is needed.
 */
import { expect, test } from 'vitest';
import type { FormControl } from '../../../forms/contracts';
import { ELEMENT_CATEGORIES, type ListElement } from '../../../shared/records';
import { suggestFieldName } from './controlElement';
import { getCanvasMargin } from './layout';
import { buildFilter, buildTerm, normalizeBlocks, renameOptionsInRules, withElement, withMode, withNumber } from './rules';

/**
 * The ids are 1, 2 and 3 in this order. The categories are looked up by name, so the tests don't
 * depend on their numbers.
 */
const [text, number, checkbox] = ['Textfield', 'Number', 'Checkbox'].map(
  (name, index) => ({ id: index + 1, elementcategory: ELEMENT_CATEGORIES.find((category) => category.name === name)?.id }) as ListElement,
);

test('a number is stored under the bounds that its mode uses', () => {
  const equal = withNumber(withMode(buildTerm(number), number, 'equals', false), 5);
  // Each mode is applied to the result of the one before, so the 5 has to move from the lower
  // bound to the upper one.
  const atLeast = withMode(equal, number, 'greater_or_equal', false);
  const atMost = withMode(atLeast, number, 'less_or_equal', true);
  const bounds = [equal, atLeast, atMost, withMode(atMost, number, 'empty', false)].map(
    ({ numberFrom, numberTo }) => `${numberFrom}..${numberTo}`,
  );
  expect(bounds).toEqual(['5..5', '5..null', 'null..5', 'null..null']);
});

test('a term for another field keeps its mode if possible, and loses the values of the previous field', () => {
  const contains = { ...buildTerm(text), negated: true, text: 'old' };
  // "contains" does not suit a number, so mode and negation start afresh, while "equals" also
  // suits a checkbox and stays negated. Field 99 is not in the list, so its term has to disappear.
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

test('rules follow the options of a question that were renamed, also on pages that do not ask for the field themselves', () => {
  const question = (key: string, elementId: number, titles: Record<string, string>) => ({
    ...{ key, type: 'multipleChoiceTextInput', elementId },
    options: Object.entries(titles).map(([key, title]) => ({ key, title, value: title })),
  });
  // Each rule also has a nested term with "Other", which is no option and must stay as it is.
  const rules = (...terms: [number, string][]) =>
    terms.map(([elementId, text], index) => ({
      ...{ key: `${index}`, action: { type: 'submitForm' as const } },
      filter: { OR: { TERMS: [{ elementId, text, modus: 'equals' as const }], AND: { TERMS: [{ elementId, text: 'Other' }] } } },
    }));
  const page = (key: string, controls: FormControl[], ...terms: [number, string][]) => ({
    ...{ key, title: key, controls },
    conditionalLogic: rules(...terms),
  });
  const former = [question('shade', 1, { a: 'Red', b: 'Blue', c: 'Green' }), question('colour', 2, { a: 'Red' })];
  // two options have changed names
  const present = [question('shade', 1, { b: 'Red', a: 'Blue' }), former[1]];
  // This page asks for field 1 itself, with options that keep their names, so its rule keeps
  // "Red".
  const again = [question('again', 1, { a: 'Red', b: 'Blue' })];
  const last = page('three', again, [1, 'Red']);
  const build = (controls: FormControl[], ...texts: string[]) => [
    page('one', controls, [1, texts[0]], [2, 'Red']),
    page('two', [], [1, texts[1]], [1, 'Green'], [1, 'Re']),
    last,
  ];
  // Red and Blue swap names. Replacing one after the other would turn "Red" into "Blue" and back
  // again.
  expect(renameOptionsInRules(build(former, 'Red', 'Blue'), build(present, 'Red', 'Blue'))).toEqual(build(present, 'Blue', 'Red'));
});

test('a new field is named after the first line of the title or the placeholder, up to 50 characters', () => {
  // The emoji takes two UTF-16 units, so a plain `slice` would keep only 25 of them.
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
