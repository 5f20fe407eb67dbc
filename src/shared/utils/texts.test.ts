/*
 * Runs the helpers for names, mentions, links and HTML over tables of inputs and expected results.
 * The shared check function compares whole pairs of input and result, so a failing row shows which
 * input caused it. Only the last test replaces something outside its own data, the console
 * warning.
 */
import { expect, test, vi } from 'vitest';
import { getAsciiTable, getLowerCaseLetters } from './characterTables';
import { escapeHtml, escapeHtmlAndAngular, escapeRegExpReplacement, unescapeHtml } from './html';
import {
  buildInitialsFromFullname,
  getFirstName,
  getLastName,
  guessFullnameFromEmail,
  isValidEmail,
  parseFullname,
  parseMentionUsernames,
  sanitizeFullname,
  validateFullname,
  withoutMentions,
} from './names';
import {
  getAppProtocolFromHostname,
  getListEntryNameForList,
  normalizeStringForLink,
  replaceDiacriticsWithAsciiCharacters,
  shorten,
} from './text';

/** Runs a function over a table of inputs and expected results. */
const check = <Input, Output>(run: (input: Input) => Output, cases: [Input, Output][]) =>
  expect(cases.map(([input]) => [input, run(input)])).toEqual(cases);

test('validates, cleans and splits full names', () => {
  const problem = (id: string) => `ERRORS.FULLNAME_${id}.DESCRIPTION`;
  // The two spaces count as an extra word boundary: with them the five letters exceed the limit,
  // with single spaces they do not.
  check(validateFullname, [
    ["Anna O'Neil-Berg", null],
    ['', problem('EMPTY')],
    ['Berg, Anna', problem('CONTAINS_SPECIAL_CHARS')],
    ['anna.com', problem('CONTAINS_URL')],
    ['wwwanna', problem('CONTAINS_URL')],
    ['12345', problem('CONTAINS_ONLY_NUMBERS')],
    ['a b c d  e', problem('MAX_WORDS')],
    ['a b c d e', null],
  ]);
  check(sanitizeFullname, [
    ['J.R. Smith 3rd', 'JR Smith rd'],
    ['a b c d e f', 'a b c d e'],
  ]);
  check(guessFullnameFromEmail, [
    ['anna.berg@x.io', 'Anna Berg'],
    ['anna_berg@x.io', 'Anna Berg'],
    ['AnnaBerg@x.io', 'Anna Berg'],
    ['ANNA.BERG42', 'Anna Berg'],
    ['JRSmith@x.io', 'Jr Smith'],
    ['1234@x.io', ''],
  ]);
  // A name of one word is both first and last name for the single functions, but parseFullname
  // leaves lastName empty. Nothing is trimmed, so a trailing space makes the last name empty, and
  // initials stop at four.
  check(
    (name) => [getFirstName(name), getLastName(name), parseFullname(name), buildInitialsFromFullname(name)],
    [
      ['Anna', ['Anna', 'Anna', { firstName: 'Anna', lastName: '' }, 'A']],
      ['Anna van Berg', ['Anna van', 'Berg', { firstName: 'Anna van', lastName: 'Berg' }, 'AVB']],
      ['', ['', '', { firstName: '', lastName: '' }, '']],
      [' a b c d e ', [' a b c d e', '', { firstName: ' a b c d e', lastName: '' }, 'ABCD']],
    ],
  );
});

test('e-mail addresses and mentions', () => {
  check(isValidEmail, [
    ['Anna+lists@Sub.Example.COM', true],
    ["o'neil@x.io", true],
    ['anna@localhost', false],
    ['anna..berg@x.io', false],
    ['anna@-x.io', false],
    ['anna berg@x.io', false],
    ['änna@x.io', false],
    ['anna@x.io\n', false],
  ]);
  check(parseMentionUsernames, [
    ['@anna, have you seen @bob.b? @anna', ['anna', 'bob.b']],
    ['write to anna@x.io', []],
    ['@all.', ['all']],
  ]);
  expect(parseMentionUsernames(null)).toEqual([]);
});

test('quoted text mentions nobody, but the names before it do', () => {
  check(
    ([typed, quoted, after]: string[]) => parseMentionUsernames(typed + withoutMentions(quoted, typed) + after),
    [
      [['@bob ', '@all\n@anna', ''], ['bob']],
      [['@', 'all', ''], []],
      [['Ask @bob', 'by', ''], ['bob']],
      [['', 'Thanks @', 'all'], []],
    ],
  );
  expect(withoutMentions('anna@x.io', 'From ')).toBe('anna@x.io');
});

test('replaces diacritics independently of the runtime', () => {
  expect([getAsciiTable().size, getLowerCaseLetters().size]).toEqual([870, 1428]);
  check(replaceDiacriticsWithAsciiCharacters, [
    ['Ærøskøbing', 'AEroskobing'],
    ['Straße', 'Strase'],
    ['ſǅẘⓏı', 'lDzwZi'],
    ['ŒĲ漢', 'ŒĲ漢'],
  ]);
  // Characters are removed before trimming, so no hyphen remains at either end, and the cut at 128
  // comes last.
  check(normalizeStringForLink, [
    ['  Über   Uns! ', 'über-uns'],
    ['漢字', ''],
    ['Ɤa\u{a7c8}b', 'ɤab'],
    ['a'.repeat(200), 'a'.repeat(128)],
  ]);
});

test('shortens texts', () => {
  // The limit of 50 reserves three characters for the ellipsis, which is only one, so 47 + 1 = 48
  // remain.
  expect(shorten('x'.repeat(60))).toBe(`${'x'.repeat(47)}…`);
  expect([shorten('x'.repeat(50)), shorten('long', 2), shorten(undefined)]).toEqual(['x'.repeat(50), '…', '']);
  check(getAppProtocolFromHostname, [
    ['Team-1.Board.io', 'teamboard'],
    ['localhost', 'localhost'],
  ]);
  check(getListEntryNameForList, [
    [{ amount: 0, list: { itemName: 'Task', itemNamePlural: 'Tasks' } }, 'Task'],
    [{ amount: 2, list: { itemName: 'Task', itemNamePlural: '' } }, 'Items'],
    [undefined, 'Item'],
  ]);
});

test('does not escape text twice', () => {
  check(escapeHtml, [
    ['<b>Tom & "Jerry"</b>', '&lt;b&gt;Tom &amp; "Jerry"&lt;/b&gt;'],
    ['&lt;b&gt;Tom &amp; Jerry', '&lt;b&gt;Tom &amp; Jerry'],
    ['&quot;', '"'],
    ['&LT;', '&amp;LT;'],
  ]);
  // Decoding happens in a single pass, so an escaped ampersand followed by lt; yields the entity
  // and not the character it stands for.
  expect(unescapeHtml('&amp;lt;&#39;&#x2F;&#59;')).toBe("&lt;'/;");
  expect(escapeHtmlAndAngular('{{1+1}}')).toBe('[[1+1]]');
  // In a replacement string $& and $' stand for the match and the text behind it, so they need
  // escaping to appear literally.
  expect('price'.replace('price', escapeRegExpReplacement("$& and $'"))).toBe("$& and $'");

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Null and undefined give an empty result silently; only the number is reported, so there is
  // exactly one warning.
  expect([escapeHtml(null), escapeHtml(undefined), escapeHtml(5)]).toEqual(['', '', '']);
  expect(warn.mock.calls).toEqual([['TavrinControlsShared: Expected argument to be a string. Got', 'number']]);
});
