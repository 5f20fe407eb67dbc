import { expect, test } from 'vitest';
import { readTable, writeTable } from './tableEditorService.dialogs';

test('a Markdown table is read with its alignments and decoded cells, and written with uniform spacing', () => {
  const table = readTable('|A|B|C|D|\n|:---:|:--|--:|---|\n|one<br>two|a &#124; b|c \\| d| |\n');
  expect(table).toEqual({
    headerRow: true,
    rows: [[...'ABCD'], ['one\ntwo', 'a | b', 'c | d', '']],
    columnAlignments: ['center', 'left', 'right', null],
  });
  expect(writeTable(table)).toBe('| A | B | C | D |\n| :---: | :--- | ---: | --- |\n| one<br>two | a &#124; b | c &#124; d |  |');
});

test('a table without a header has an empty one in Markdown', () => {
  const markdown = '|  |  |\n| --- | --- |\n| 1 | 2 |';
  expect(readTable(markdown)).toMatchObject({ headerRow: false, rows: [['1', '2']] });
  expect(writeTable(readTable(markdown))).toBe(markdown);
});
