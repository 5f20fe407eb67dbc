/*
 * Checks the text functions behind the formula input with tables of short formulas. They cover
 * what is suggested for the text left of the caret, how a chosen suggestion changes text and
 * caret, and when a field refers to itself too often. The first two tables share one context,
 * whose blocks also set the expected order of the names.
 */
import { expect, test } from 'vitest';
import { type FormulaContext, findSuggestions, hasTooManySelfReferences, insertSuggestion, type Suggestion } from './formulaText';

const hours = { name: 'Hours', type: 'Number' } as const;
/**
 * The reference "Sub-steps" has the category 2 of the sub-entries, so "Total" is expected inside
 * it but not inside "Tasks".
 */
const context: FormulaContext = {
  ownName: 'Total',
  subentriesCategoryId: 2,
  blocks: [
    { name: 'sqrt()', type: 'Function', parametersCount: 1 },
    { name: 'max()', type: 'Function', parametersCount: -1 },
    { name: 'sum()', type: 'Aggregation', parametersCount: 1 },
    hours,
    { name: 'Net price', type: 'Number' },
    { name: 'Größe', type: 'Formula' },
    { name: 'Tasks', type: 'Reference', elementcategory: 1, formulaElements: [hours] },
    { name: 'Sub-steps', type: 'Reference', elementcategory: 2, formulaElements: [hours] },
  ],
};
const fields = 'Hours, Net price, Größe';
const operands = `${fields}, sqrt(), max(), sum()`;
const operators = '+, -, /, *';

// An empty string expects an empty list, whereas undefined expects no result at all, on which the
// editor keeps its present list.
test.each([
  ['', operands],
  ['2 * ', operands],
  ['2,5 ', operators],
  ['{Net price}', operators],
  ['{', fields],
  ['Net pr', 'Net price'],
  ['2 + grö', 'Größe'],
  ['sum(', 'Tasks, Sub-steps'],
  ['sqrt(', operands],
  ['max(', `Tasks, Sub-steps, ${operands}`],
  ['max(2 * (', operands],
  ['unknown(', ''],
  ['sqrt({', fields],
  ['sum({Tasks:', 'Hours'],
  ['sum({Sub-steps:', 'Hours, Total'],
  ['sum({Sub-steps:to', 'Total'],
  ['sum({Nothing:', ''],
  ['(', undefined],
])('"%s" suggests: %s', (left, expected) => {
  expect(
    findSuggestions(left, context)
      ?.map(({ name }) => name)
      .join(', '),
  ).toBe(expected);
});

// "|" marks the caret
test.each([
  ['|', 'Hours', 'Hours |'],
  ['2 |', '+', '2 + |'],
  ['{Net price}|', '*', '{Net price} * |'],
  ['2 * Net pr|', 'Net price', '2 * {Net price} |'],
  ['gr|', 'Größe', '{Größe} |'],
  ['{Net pr|ice} + 1', 'Net price', '{Net price}|+ 1'],
  ['{|', 'Net price', '{Net price}|'],
  ['sqrt({Ne|t price})', 'Hours', 'sqrt(Hours)|'],
  ['max({Ne|t price})', 'Hours', 'max(Hours|)'],
  ['sqrt(ho|u)', 'Hours', 'sqrt(Hours)|'],
  ['s|qrt(2)', 'sum()', 'sum(|2)'],
  ['sq| * (1 + 2)', 'sqrt()', 'sqrt(| * (1 + 2)'],
  ['sum(|', 'Tasks', 'sum({Tasks:|'],
  ['sum({Ta|)', 'Tasks', 'sum({Tasks:|)'],
  ['sum({Tasks:|', 'Hours', 'sum({Tasks:Hours})|'],
  ['sum({Tasks:|})', 'Hours', 'sum({Tasks:Hours})|'],
  ['sum({Tasks:Ho|use}) + 1', 'Hours', 'sum({Tasks:Hours}) |+ 1'],
])('"%s" and the suggestion "%s" give "%s"', (before, name, after) => {
  // Names that are not among the blocks, such as "+", are treated as operators.
  const suggestion: Suggestion = context.blocks.find((block) => block.name === name) ?? { name, type: 'Addition', mathOperator: true };
  const { text, caret } = insertSuggestion({ text: before.replace('|', ''), caret: before.indexOf('|') }, suggestion, context);
  expect(`${text.slice(0, caret)}|${text.slice(caret)}`).toBe(after);
});

test('a field can aggregate itself once, whatever its name is', () => {
  // Parentheses in the field name must not end the search early. The second formula shows that
  // case and extra spaces make no difference.
  expect(hasTooManySelfReferences('sum({Steps:Cost (net)}) + sum({Steps:Hours})', 'Cost (net)')).toBe(false);
  expect(hasTooManySelfReferences('sum({Steps:Cost (net)}) + AVG( { Steps : cost (net) } )', 'Cost (net)')).toBe(true);
});
