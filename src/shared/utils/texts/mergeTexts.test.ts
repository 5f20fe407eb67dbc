/*
 * Runs mergeTexts on a former text and two edited versions of it, and compares the merged results
 * and the conflicts. Plain lines come first, then HTML blocks, then texts of different types, and
 * finally very large or deeply nested input under a time limit. Most cases go through merge, which
 * hides the text types and returns bare strings. Where both versions of a paragraph are kept,
 * theirs stands before mine.
 */
import { expect, test } from 'vitest';
import { textTypes } from '../../constants/texts';
import type { TextType } from '../../records';
import { mergeTexts } from './mergeTexts';

const { HTML, MARKDOWN, PLAIN } = textTypes;
/**
 * Gives the three texts the same type, so these cases reach the merge by parts and not the branch
 * for differing types, which has a test of its own.
 */
const merge = (former: string, mine: string, theirs: string, textType: TextType = PLAIN) => {
  const [a, b, c] = [former, mine, theirs].map((text) => ({ text, textType }));
  const { conflicts, withMine, withTheirs, withBoth } = mergeTexts(a, b, c);
  return { conflicts, mine: withMine.text, theirs: withTheirs.text, both: withBoth.text };
};

test.each<[name: string, former: string, mine: string, theirs: string, merged: string]>([
  ['different lines', 'a\nb\nc', 'a!\nb\nc', 'a\nb\nc!', 'a!\nb\nc!'],
  ['neighbouring lines', 'a\nb', 'a!\nb', 'a\nb!', 'a!\nb!'],
  ['new lines at both ends', 'a\nb', '0\na\nb', 'a\nb\nc', '0\na\nb\nc'],
  ['new lines at the same place', 'a', 'a\nmine', 'a\ntheirs', 'a\ntheirs\nmine'],
  ['the first lines of an empty text', '', 'mine', 'theirs', 'theirs\nmine'],
  ['a new line before a changed one', 'a\nb', 'a\nnew\nb', 'a\nb!', 'a\nnew\nb!'],
  ['a removed and a changed line', 'a\nb\nc', 'a\nc', 'a\nb\nc!', 'a\nc!'],
  ['equal lines', '\nx\n\nx\n', '\nx\n\nx!\n', '\ny\n\nx\n', '\ny\n\nx!\n'],
  ['the same change', 'a\nb', 'a!\nb', 'a!\nb\nc', 'a!\nb\nc'],
  ['a text that was saved halfway', 'a', 'a and b and c', 'a and b', 'a and b and c'],
])('mergeTexts keeps the changes of both: %s', (_name, former, mine, theirs, merged) => {
  // Without a conflict there is nothing to choose, so the three results have to be identical.
  expect(merge(former, mine, theirs)).toEqual({ conflicts: [], mine: merged, theirs: merged, both: merged });
});

// Two lines replaced by two are divided into single changes, so "c!" merges although "b" is in
// conflict. In the last case three lines become one, which can't be divided. The change of "b"
// lies within that range, so their side of the conflict is widened to "a", "b!" and "c". A removed
// paragraph shows up as an empty string.
test.each<[name: string, former: string, mine: string, theirs: string, result: ReturnType<typeof merge>]>([
  [
    'changed by both',
    'a\nb\nc',
    'a\nmine\nc!',
    '0\na\ntheirs\nc',
    {
      conflicts: [{ mine: 'mine', theirs: 'theirs' }],
      mine: '0\na\nmine\nc!',
      theirs: '0\na\ntheirs\nc!',
      both: '0\na\ntheirs\nmine\nc!',
    },
  ],
  [
    'changed and removed',
    'a\nb\nc',
    'a\nc',
    'a\nb!\nc',
    { conflicts: [{ mine: '', theirs: 'b!' }], mine: 'a\nc', theirs: 'a\nb!\nc', both: 'a\nb!\nc' },
  ],
  [
    'changed, and replaced together with its neighbours',
    'a\nb\nc\nd',
    'new\nd',
    'a\nb!\nc\nd',
    { conflicts: [{ mine: 'new', theirs: 'a\nb!\nc' }], mine: 'new\nd', theirs: 'a\nb!\nc\nd', both: 'a\nb!\nc\nnew\nd' },
  ],
])('mergeTexts reports the paragraphs that both have edited: %s', (_name, former, mine, theirs, result) => {
  expect(merge(former, mine, theirs)).toEqual(result);
});

// Blocks are compared by their content without a plain div or p around it and without a final br,
// so "<div>a<br></div>" equals "a" and their "a?" is taken without a conflict. An element that is
// never closed stays one part up to the end of the text. Merged blocks are joined with line
// breaks, which the expected texts therefore contain.
test.each<[name: string, former: string, mine: string, theirs: string, merged: string]>([
  [
    'paragraphs',
    '<div>a</div>\n<div>b</div>',
    '<div>a!</div>\n<div>b</div>',
    '<div>a</div>\n<div>b<b>!</b></div>',
    '<div>a!</div>\n<div>b<b>!</b></div>',
  ],
  [
    'lists, line breaks and nested blocks',
    'a<br>b<br>c<ul><li>1</li></ul>',
    'a!<br>b<br>c<ul><li>1</li></ul>',
    'a<br>b<br>c<ul><li>1</li><li>2</li></ul>',
    'a!<br>b<br>c\n<ul><li>1</li><li>2</li></ul>',
  ],
  [
    'items of a list, which the editor has put on lines of their own',
    '<ul><li>a</li><li>b</li><li>c</li></ul>',
    '<ul><li>a!</li>\n<li>b</li>\n<li>c</li>\n<li>mine</li></ul>\n<div>mine</div>',
    '<ul><li>a</li><li>c!</li><li>theirs</li></ul>',
    '<ul><li>a!</li>\n<li>c!</li>\n<li>theirs</li>\n<li>mine</li></ul>\n<div>mine</div>',
  ],
  [
    'an item and the list below it',
    '<ol><li>a<ul><li>b</li></ul></li></ol>',
    '<ol><li>a!<ul><li>b</li></ul></li></ol>',
    '<ol><li>a<ul><li>b!</li></ul></li></ol>',
    '<ol><li>a!\n<ul><li>b!</li></ul></li></ol>',
  ],
  [
    'cells of a row, and a new row',
    '<table><tbody><tr><td>a</td><td>b</td></tr><tr><td>c</td><td>d</td></tr></tbody></table>',
    '<table><tbody><tr><td>a!</td><td>b</td></tr><tr><td>c</td><td>d</td></tr></tbody></table>',
    '<table><tbody><tr><td>a</td><td>b!</td></tr><tr><td>c</td><td>d</td></tr><tr><td>e</td><td>f</td></tr></tbody></table>',
    '<table><tbody><tr><td>a!</td>\n<td>b!</td></tr>\n<tr><td>c</td><td>d</td></tr>\n<tr><td>e</td><td>f</td></tr></tbody></table>',
  ],
  ['lines that the editor has wrapped meanwhile', 'a<br>b', '<div>a<br></div>\n<div>b!<br></div>', 'a?<br>b', 'a?\n<div>b!<br></div>'],
  [
    'an unclosed element',
    '<div>a<div>b</div>',
    '<div>a<div>b</div><p>c</p>',
    '<p>0</p><div>a<div>b</div>',
    '<p>0</p>\n<div>a<div>b</div><p>c</p>',
  ],
])('mergeTexts merges formatted texts by their blocks: %s', (_name, former, mine, theirs, merged) => {
  expect(merge(former, mine, theirs, HTML)).toMatchObject({ conflicts: [], both: merged });
});

// A conflict in a list item keeps two items, but a cell is merged inside its tags, giving
// "c<br>b", because a second cell would shift the columns. If the number of cells differs, the
// cells can't be matched by place, so the whole row is the conflict and both rows are kept.
test.each<[name: string, former: string, mine: string, theirs: string, both: string]>([
  ['an item', '<ul><li>a</li></ul>', '<ul><li>b</li></ul>', '<ul><li>c</li></ul>', '<ul><li>c</li>\n<li>b</li></ul>'],
  [
    'a cell, which stays in its column',
    '<table><tr><td>a</td><td>1</td></tr></table>',
    '<table><tr><td>b</td><td>1</td></tr></table>',
    '<table><tr><td>c</td><td>2</td></tr></table>',
    '<table><tr><td>c<br>b</td>\n<td>2</td></tr></table>',
  ],
  [
    'a row with a new column',
    '<table><tr><td>a</td></tr></table>',
    '<table><tr><td>b</td></tr></table>',
    '<table><tr><td>a</td><td>1</td></tr></table>',
    '<table><tr><td>a</td><td>1</td></tr>\n<tr><td>b</td></tr></table>',
  ],
])('mergeTexts keeps both versions inside of a formatted block: %s', (_name, former, mine, theirs, both) => {
  const merged = merge(former, mine, theirs, HTML);
  expect(merged.conflicts).toHaveLength(1);
  expect(merged.both).toBe(both);
});

test('mergeTexts keeps both texts if their types differ', () => {
  const former = { text: 'a', textType: PLAIN } as const;
  const [html, markdown] = [
    { text: '<div>a &amp; b</div>\n<div>c</div>', textType: HTML },
    { text: '# <a>\n', textType: MARKDOWN },
  ] as const;
  // The result takes the type of mine. Their HTML loses its tags and its entities are decoded,
  // while my Markdown stays untouched.
  expect(mergeTexts(former, markdown, html).withBoth).toEqual({ text: 'a & b\nc\n# <a>\n', textType: MARKDOWN });
  // In the other direction "<a>" is escaped, and the empty line after the final line break becomes
  // a div with a br.
  expect(mergeTexts(former, html, markdown).withBoth.text).toBe(`<div># &lt;a&gt;</div>\n<div><br></div>\n${html.text}`);
});

test('mergeTexts handles long texts quickly', () => {
  // Half of the lines are the same "line ", so the comparison also has to cope with many
  // duplicates.
  const lines = Array.from({ length: 3000 }, (_, index) => `line ${index % 2 ? index : ''}`);
  const change = (at: number) => lines.with(at, 'changed').join('\n');
  const others = lines.map((line) => line.toUpperCase()).join('\n');
  // A million characters full of tag beginnings without a single ">", so a pattern that scanned on
  // to the end from each of them would take far too long.
  const long = '<'.repeat(500_000) + '<a'.repeat(250_000);
  const start = performance.now();
  expect(merge(lines.join('\n'), change(10), change(2990)).both).toBe(lines.with(10, 'changed').with(2990, 'changed').join('\n'));
  // Mine changes all 3000 lines, but theirs changes just the one at index 5, so a single conflict
  // remains.
  expect(merge(lines.join('\n'), others, change(5)).conflicts).toHaveLength(1);
  const deep = '<div>'.repeat(20_000);
  const end = '</div>'.repeat(20_000);
  // Blocks are opened down to a fixed level, and what lies deeper counts as one paragraph. This
  // bounds the recursion despite 20,000 nested elements.
  expect(merge(`${deep}a${end}`, `${deep}b${end}`, `${deep}c${end}`, HTML).conflicts).toHaveLength(1);
  for (const type of [PLAIN, HTML]) expect(merge(long, `${long}1`, `${long}2`, type).conflicts).toHaveLength(1);
  // all of it takes about 0.1 s
  expect(performance.now() - start).toBeLessThan(5000);
});
