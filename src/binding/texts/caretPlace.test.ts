/*
 * Checks that a caret place read from displayed text is found again in its Markdown source, and
 * that clicks beside or below the letters are told from those on them. The second test needs a
 * real browser layout, since it measures rendered text.
 */
import { expect, onTestFinished, test } from 'vitest';
import { findPlace, isOnText, readPlace } from './caretPlace';

test.each([
  ['the second "one"', 'one two one|', '**one** two\none|'],
  ['a word that is in a link as well', 'Read the manual. Then the| clock', 'Read [the manual](https://a.test/the/clock). Then the| clock'],
  ['inside of a word', 'a clo|ck', 'a *clo|ck*'],
  ['behind the mark after a formatted word', 'Bold.| Next', '**Bold**.| Next'],
  ['behind a blank', 'one |two', 'one |two'],
  ['a word that is missing there', 'one two|', 'one only|'],
  ['before the first word', '|Title', '# |Title'],
  ['before a mark at the start', '|(Title) one', '# |(Title) one'],
  ['in Japanese', '港の|時計。古い', '# 港の|時計。古い'],
])('finds a place in another form of the text: %s', (_name, clicked, expected) => {
  // The bar marks the caret. In "|(Title) one" the offset is -1 from the word "Title", which is at
  // 3 in the source, so the place found is 2.
  const place = readPlace(clicked.replace('|', ''), clicked.indexOf('|'));
  const source = expected.replace('|', '');
  expect(findPlace(source, place)).toBe(expected.indexOf('|'));
});

test('tells clicks on a line of text from those beside and below it', () => {
  const text = document.createElement('div');
  Object.assign(text.style, {
    position: 'fixed',
    inset: '20px auto auto 20px',
    width: '300px',
    font: '16px/20px monospace',
    whiteSpace: 'pre',
  });
  text.textContent = 'one two\n\nthree';
  document.body.append(text);
  onTestFinished(() => text.remove());
  const isOn = ([x, y]: number[]) => isOnText({ clientX: 20 + x, clientY: 20 + y });
  // Pixels from the corner of the text. Lines are 20 high, so 30 is in the empty second line, and
  // 70 is below the third, which ends at 60.
  const [word, edgeOfLine, beside, emptyLine, below] = [
    [2, 10],
    [20, 1],
    [90, 10],
    [2, 30],
    [20, 70],
  ];
  expect([word, edgeOfLine].map(isOn)).toEqual([true, true]);
  expect([beside, emptyLine, below].map(isOn)).toEqual([false, false, false]);
});
