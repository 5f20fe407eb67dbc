/*
 * Checks how a text is split by each strategy and how the pieces become entries. `split` reduces
 * the service's result to pairs of text and indentation, so that the cases stay short.
 */
import { expect, test } from 'vitest';
import '../binding/testing/all';
import { testInjector } from '../framework/testing';
import './multilineTextService';

const service = testInjector({ modules: ['kelbro.ui.controls'] }).get('MultilineTextService');
const split = (text: string, splittingStrategy: string) =>
  service.getTextAndIndentationPerLine({ text, splittingStrategy }).map(({ text: piece, indentation }) => [piece, indentation]);

// One tab is one level, eight spaces are two, and three spaces are none. A lone `\r` does not
// split. `-x` has no space after the dash, so it continues the item before it, while a bare `-` is
// an empty item and is dropped.
test.each([
  [
    'newline',
    'one  \n\n \r\n\ttwo\n        three\n   four',
    [
      ['one', 0],
      ['two', 1],
      ['three', 2],
      ['four', 0],
    ],
  ],
  ['newline', 'one\rtwo', [['one\rtwo', 0]]],
  [
    'listIndicator',
    '- one\n- two\n  word\n- three',
    [
      ['one', 0],
      ['two\n  word', 0],
      ['three', 0],
    ],
  ],
  [
    'listIndicator',
    'Title\n* one\n    + two\n-x\n-',
    [
      ['Title', 0],
      ['one', 0],
      ['two\n-x', 1],
    ],
  ],
  [
    'auto',
    'first\nstill first\n\nsecond',
    [
      ['first\nstill first', 0],
      ['second', 0],
    ],
  ],
  [
    'auto',
    '\n* one\n* two',
    [
      ['one', 0],
      ['two', 0],
    ],
  ],
  ['auto', ' \n', []],
])('%s: %j', (strategy, text, expected) => {
  expect(split(text, strategy)).toEqual(expected);
});

// The second item has indentation 1, which is added to the base depth 2.
test('pieces of text become entries of a tree', () => {
  const [, wrapper] = service.convertTextToSubentryWrappers({
    text: '- one\n\t- two',
    baseDepth: 2,
    listId: 7,
    primaryKey: 'a_text',
    connectedKey: 'b_connected',
  });
  expect(wrapper).toEqual({ targetDepth: 3, entry: { listId: 7, uuid: expect.any(String), a_text: 'two', b_connected: true } });
});
