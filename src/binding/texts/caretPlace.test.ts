import { expect, test } from 'vitest';
import { findPlace, readPlace } from './caretPlace';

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
  const place = readPlace(clicked.replace('|', ''), clicked.indexOf('|'));
  const source = expected.replace('|', '');
  expect(findPlace(source, place)).toBe(expected.indexOf('|'));
});
