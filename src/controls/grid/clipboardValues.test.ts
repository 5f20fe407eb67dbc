import { expect, test } from 'vitest';
import { makeElement, makeEntry } from '../../shared/testing/listFixture';
import { toClipboardLines } from './clipboardValues';

test('the values of several cells are copied a line each, and a text with lines of its own stays in its row', () => {
  const listElement = makeElement('Textfield');
  const cells = ['R&D', 'a "b"\nc', ''].map((text, index) => ({
    listEntry: makeEntry(index + 1, { [`${listElement.uuid}_text`]: text }),
    listElement,
    categoryName: 'Textfield' as const,
  }));
  expect(toClipboardLines(cells)).toBe('R&D\n"a ""b""\nc"\n');
});
