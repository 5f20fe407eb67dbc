/*
 * Pairs one fixed list of source fields with different target lists, and compares the result as
 * readable lines. The second expectation holds just the pairs that do not mean the same, which are
 * proposals by type or by an earlier choice.
 */
import { expect, test } from 'vitest';
import type { ElementCategoryName } from '../../records';
import { ecMap } from '../../testing/ecMap';
import { makeElement } from '../../testing/listFixture';
import { meanTheSame, pairFields } from './pairFields';

/**
 * The uuid is the name and the position, such as "Hours-4", and the chosen pairs refer to fields
 * by it.
 */
const list = (...fields: [name: string, category: ElementCategoryName, isTitle?: 'title'][]) =>
  fields.map(([name, category, isTitle], index) =>
    makeElement(category, { name, uuid: `${name}-${index}`, isPrimary: isTitle !== undefined }),
  );

const from = list(['Title', 'Textfield', 'title'], ['Start', 'Date'], ['Due', 'Date'], ['Cost', 'Number'], ['Hours', 'Number']);

test.each([
  [
    'by name, whatever their order',
    list(['Due', 'Date'], ['start ', 'Date'], ['Hours', 'Number'], ['Cost', 'Number'], ['Task', 'Textfield', 'title']),
    {},
    ['Title > Task', 'Start > start ', 'Due > Due', 'Cost > Cost', 'Hours > Hours'],
    [],
  ],
  [
    'by type if no field has the name',
    list(['Task', 'Textfield', 'title'], ['Effort', 'Number'], ['Hours', 'Number'], ['Start', 'Textfield']),
    {},
    ['Title > Task', 'Start > -', 'Due > -', 'Cost > Effort', 'Hours > Hours'],
    ['Cost > Effort'],
  ],
  [
    'as chosen before, also if a field is left out',
    list(['Task', 'Textfield', 'title'], ['Cost', 'Number'], ['Due', 'Date']),
    { 'Hours-4': 'Cost-1', 'Due-2': null, 'Start-1': 'gone' },
    ['Title > Task', 'Start > Due', 'Due > -', 'Cost > -', 'Hours > Cost'],
    ['Start > Due', 'Hours > Cost'],
  ],
])('fields are paired %s', (_case, targets, chosen, expected, proposals) => {
  // In the last case, Hours takes Cost-1 before any rule runs, so Cost finds no number field.
  // "gone" does not exist, so Start is paired by type and gets Due, which is free because null
  // leaves the source Due out.
  const pairs = pairFields(from, targets, ({ elementcategory }) => ecMap[elementcategory], chosen as Record<string, string | null>);
  const shown = from.map((source) => {
    const target = targets.find(({ uuid }) => uuid === pairs[source.uuid]);
    return { text: `${source.name} > ${target?.name ?? '-'}`, isProposal: target && !meanTheSame(source, target) };
  });
  expect(shown.map(({ text }) => text)).toEqual(expected);
  expect(shown.flatMap(({ text, isProposal }) => (isProposal ? text : []))).toEqual(proposals);
});
