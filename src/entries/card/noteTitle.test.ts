/*
 * Checks that references in an outline title are replaced by the titles stored on the entry, and
 * that the reduced entry from `pickTitleValues` gives the same text as the whole one.
 */
import { expect, test } from 'vitest';
import { toPlainText } from '../../shared/utils/plainText';
import { getNoteTitle, pickTitleValues } from './noteTitle';

const [block, task] = ['0c6a3c1e-6f1f-4f5e-9d0a-111111111111', '0c6a3c1e-6f1f-4f5e-9d0a-222222222222'];
const entry = {
  a_parents: ['page'],
  b_references_sort: [{ uuid: block, displayString: 'the ((0c6a3c1e-6f1f-4f5e-9d0a-333333333333)) [[Quay]]' }],
  c_references_sort: [{ uuid: task, displayString: 'Paint' }],
};

// In the third row the first reference brings its own label, the second takes the stored title, in
// which an unknown reference becomes "…", and the last one becomes "Paint".
test.each([
  ['plain text', 'plain text'],
  ['see [[Quay_1_]], #[[Old [town]]] and #Nets', 'see Quay_1_, Old [town] and Nets'],
  [`((${block}))(this one), ((${block})) and !((${task}))`, 'this one, the … Quay and Paint'],
  ['((0c6a3c1e-6f1f-4f5e-9d0a-444444444444)) `[[code]]`', '… `[[code]]`'],
])('a card shows the block %j as the outline does', (text, shown) => {
  expect(getNoteTitle(text, entry as object, (markdown) => markdown)).toBe(shown);
  expect(getNoteTitle(text, pickTitleValues(entry as object), (markdown) => markdown)).toBe(shown);
  // An empty `a_parents` marks a page, whose title is returned untouched, so the converter's text
  // must not appear.
  const page = pickTitleValues({ ...entry, a_parents: [] } as object);
  expect(getNoteTitle(text, page, () => 'never asked')).toBe(text);
  expect(page).not.toHaveProperty('b_references_sort');
});

test('the title of a block keeps the number at its beginning', () => {
  const markdownToPlain = (markdown: string) => toPlainText(markdown, 'markdown');
  expect(getNoteTitle('3. May, **dentist**', entry as object, markdownToPlain)).toBe('3. May, dentist');
});
