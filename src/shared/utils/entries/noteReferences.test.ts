/*
 * Checks how references are read, written, found and completed, using short texts. The helper
 * "read" turns each match into one string, which both the table of references and the round trip
 * of titles compare. Mentions are checked by their start index, and incomplete references by
 * running all autocomplete matchers on the same text and cursor.
 */
import { expect, test } from 'vitest';
import * as syntax from './noteReferences';

const uuid = '0b0e5a52-7c1d-4c57-9d55-3f6f1d0a2b11';
/**
 * Blocks and tasks have an empty title, so their uuid is shown instead. A missing alias is
 * dropped, which gives "page:tide" without a trailing colon.
 */
const read = (text: string) =>
  syntax.getReferences(text).map((match) => [match.kind, match.title || match.uuid, match.alias].filter(Boolean).join(':'));

test.each([
  ['[[Room 2]] and #[[Room 3]](next) and #tide.', ['page:Room 2', 'page:Room 3:next', 'page:tide']],
  ['**#bold** (#inside) mail#box # heading', ['page:bold', 'page:inside']],
  ['[[a [b] c]] [[open [[closed]]', ['page:a [b] c', 'page:closed']],
  [`((${uuid})) !((${uuid}))(Call (today)) ((no uuid))`, [`block:${uuid}`, `task:${uuid}:Call (today)`]],
  [`[[A]]((${uuid}))`, ['page:A', `block:${uuid}`]],
  ['`[[code]]` ``` #include ``` $$ #1 $$ \\[[escaped]] ` [[after]]', ['page:after']],
  ['<span style="color: #fff">x</span> [link](#top) https://example.com/(#a)', []],
  ['[[]] [[ ]] [[two\nlines]]', []],
])('the references of %j', (text, expected) => expect(read(text)).toEqual(expected));

test.each(['tide', 'C++', 'two words', 'Why?', 'a]]b', '[draft', 'back\\slash', 'f(x)', '1) first'])(
  '%j is parsed as a title and an alias',
  (text) => {
    // As a bare hashtag, "Why?" would lose its question mark when read, so the default syntax
    // writes #[[Why?]] instead.
    for (const write of [syntax.getDefaultSyntaxForPageReference, syntax.getSyntaxForPageReferenceWithoutHashtag]) {
      expect(read(`see ${write(text)}${syntax.getSyntaxForAlias(text)} there`)).toEqual([`page:${text}:${text}`]);
    }
  },
);

test('finds mentions that are whole words outside of references and code, also with special characters', () => {
  const find = (title: string, text: string) => syntax.findUnlinkedMention(text, syntax.getRegexToFindUnlinkedMentions(title))?.start;
  // "Party" has a letter before "art", and the next two mentions are in code and in a reference,
  // so the first match is "ART" at index 28.
  expect(find('Art', 'Party, `art`, [[Art deco]], ART')).toBe(28);
  expect(find('C++ (new)', 'in c++ (new)')).toBe(3);
  expect(find('a.c', 'abc')).toBeUndefined();
});

const matchers = {
  action: syntax.matchPartialActionForAutocomplete,
  page: syntax.matchPartialPageNameForAutocomplete,
  block: syntax.matchPartialBlockNameForAutocomplete,
  task: syntax.matchPartialTaskNameForAutocomplete,
};

// "|" is the text cursor. Each match is described by its type, its query and the text that a selection replaces.
test.each([
  ['a /bo|', ['action bo /bo']],
  ['and/or|', []],
  ['at /current ti|', ['action current ti /current ti']],
  ['a / b|', []],
  ['/bold\ndone|', []],
  ['see [[Li|ght]] now', ['page Li [[Light]]']],
  ['[[open| and [[other]]', ['page open [[open']],
  ['[[done]]|', []],
  ['[[done]|]', []],
  ['#ti|', ['page ti #ti']],
  ['#|', []],
  ['((lux|))', ['block lux ((lux))']],
  ['!((call|))', ['task call !((call))']],
  ['`a /b| [[c`', []],
])('the incomplete reference at the cursor in %j', (marked, expected) => {
  const state = { text: marked.replace('|', ''), caretPosition: marked.indexOf('|') };
  // Since every matcher runs, the expected list also proves that the others return null: "!((call"
  // must not count as a block too.
  const found = Object.entries(matchers).flatMap(([kind, findMatch]) => {
    const match = findMatch(state);
    return match ? `${kind} ${match.query} ${state.text.slice(match.fullMatchStart, match.fullMatchEnd)}` : [];
  });
  expect(found).toEqual(expected);
});
