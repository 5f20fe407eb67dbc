/*
 * Checks the editor's pure text and list helpers, and one that reorders real DOM nodes, against
 * small tables of inputs and exact results. The cases share no state: each builds its own offsets
 * or elements, and the DOM test removes its container at the end.
 */
import { expect, test } from 'vitest';
import { removeImage } from './renderedContent';
import { arrangeChildren, changeHeight, findRowsBetween, toOffsets } from './rowWindow';
import { findCandidates } from './suggestions';
import { wrapWithBlanks } from './toolbar';

// Rows of 10, 30 and 10 have edges at 0, 10, 40 and 50. The range 10 to 40 yields only row 1, as
// rows that merely touch it don't count; `end` is exclusive, so equal numbers mean no rows.
test.each([
  [-50, 5, [0, 1]],
  [10, 40, [1, 2]],
  [39, 500, [1, 3]],
  [-50, -10, [0, 0]],
  [100, 200, [3, 3]],
])('findRowsBetween %d and %d', (from, to, [first, end]) =>
  expect(findRowsBetween(toOffsets([10, 30, 10]), from, to)).toEqual({ first, end }),
);

test('changeHeight moves everything below the row', () => {
  const offsets = toOffsets([10, 30, 10]);
  changeHeight(offsets, 1, 20);
  changeHeight(offsets, 2, 15);
  expect(offsets).toEqual(toOffsets([10, 20, 15]));
});

test.each(['abc', 'bca', 'cab', 'cba', 'acb'])('arrangeChildren makes %s and keeps the focus', (order) => {
  // Only an element attached to the document can take the focus.
  const container = document.body.appendChild(document.createElement('div'));
  container.innerHTML = '<button>a</button><button>b</button><button>c</button>';
  const byName = Object.fromEntries([...container.querySelectorAll('button')].map((button) => [button.textContent, button]));
  byName.b.focus();
  // Removing and reinserting a focused node would blur it, so the others must move around `fixed`.
  arrangeChildren(
    container,
    [...order].map((name) => byName[name]),
    { fixed: byName.b },
  );
  expect([container.textContent, document.activeElement]).toEqual([order, byName.b]);
  container.remove();
});

// Blanks are added only where missing, and a selected trailing blank ends up outside the markers.
test.each([
  ['hello world foo', 6, 11, 'hello **world** foo'],
  ['hello world', 6, 11, 'hello **world**'],
  ['say:world!', 4, 9, 'say: **world** !'],
  ['hello world foo', 6, 12, 'hello **world** foo'],
])('wrapWithBlanks in %j from %d to %d', (text, start, end, expected) => {
  expect(text.slice(0, start) + wrapWithBlanks(text, start, end, '**').insertion + text.slice(end)).toBe(expected);
});

test('findCandidates returns items that begin with the query first, sorted by length', () => {
  const titles = ['Northern light', 'Light and climate', '', 'Tide', 'Daylight', 'Light test'];
  // "Daylight" is shorter than "Northern light" yet follows it, so length alone doesn't decide.
  expect(findCandidates(titles, String, 'LIGHT')).toEqual(['Light test', 'Light and climate', 'Northern light', 'Daylight']);
  expect(findCandidates(titles, String, '')).not.toContain('');
});

// A plain link to the same path stays, and `/files/12` must not match as a prefix.
test.each([
  ['a ![x \\[y\\]](/files/1) b', 'a  b'],
  ['![x](/files/2) ![](/files/1)', '![x](/files/2) '],
  ['[x](/files/1) ![x](/files/12)', '[x](/files/1) ![x](/files/12)'],
])('removeImage from %j', (text, expected) => expect(removeImage(text, '/files/1')).toBe(expected));
