/*
 * Checks the caret helpers against a real selection in the page, so it needs a browser with
 * layout. Each test first calls `write`, which puts a fresh element into the document and into the
 * shared `element`; it is removed after the test. The helpers come from the injector, with the
 * mobile flag chosen per instance.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { testInjector } from '../../../framework/testing';
import '../../testing/all';

const make = (tavrinIsOnMobile = false) =>
  testInjector({ modules: ['kelbro.utils'], provide: { globals: { isMobileApp: false }, tavrinIsOnMobile } }).get('utils');
const utils = make();

let element: HTMLElement;
function write(markup: string, tag = 'div') {
  element = document.createElement(tag);
  element.innerHTML = markup;
  if (tag === 'div') element.contentEditable = 'true';
  document.body.append(element);
  return element;
}
afterEach(() => element.remove());

// All the markups give the same plain text although their line breaks come from a `br`, a block,
// or a block after an empty one. Every index must survive being set and read again.
test.each([
  ['ab<br>cd', 'ab\ncd'],
  ['<div>ab</div><div>cd</div>', 'ab\ncd'],
  ['<p>ab</p><p>c<b>d</b></p>', 'ab\ncd'],
  ['<div></div>ab<div>c<i>d</i></div>', 'ab\ncd'],
])('%s: reads and sets every position of the caret', (markup, text) => {
  write(markup);
  expect(utils.getPlainTextValueOfContentEditableElement({ element })).toBe(text);
  for (let index = 0; index <= text.length; index += 1) {
    utils.setCaretPositionInContentEditableElement(element, index);
    expect(utils.getCaretPositionInContentEditableElement(element)).toBe(index);
  }
  // In `ab`, line break, `cd`, the characters from 1 up to 4 are `b`, the break and `c`. Browsers
  // may write several line breaks between paragraphs, so these are reduced to one.
  utils.setTextSelection({ element, fromIndex: 1, toIndex: 4 });
  expect(utils.getTextSelection().replace(/\n+/g, '\n')).toBe('b\nc');
  // A position past the end finds no place, and the caret goes to the start.
  utils.setCaretPositionInContentEditableElement(element, 99);
  expect(utils.getCaretPositionInContentEditableElement(element)).toBe(0);
});

test('converts a position in rendered text to one in its source', () => {
  write('ab');
  utils.setCaretPositionInContentEditableElement(element, 1);
  // The two asterisks before `a` do not occur in the shown text, so caret 1 moves to 3.
  expect(utils.getCaretPositionInRawTextForElement({ element: angular.element(element) as any, rawText: '**ab**' })).toBe(3);
});

test('the position of the caret on the screen', () => {
  write('abc').style.cssText = 'position: fixed; left: 40px; top: 30px; font: 20px/30px monospace';
  const place = (index: number) => {
    utils.setCaretPositionInContentEditableElement(element, index);
    return utils.getCaretPositionOnScreen();
  };
  const [first, third] = [place(0), place(2)];
  expect(first.left).toBe(40);
  expect(third.left).toBeGreaterThan(55);
  element.textContent = '';
  // Without any text, the result is the top of the element plus half the free line height: 30 +
  // (30 - 20) / 2 = 35.
  expect(place(0)).toEqual({ left: 40, top: 35 });
});

test('inputs', () => {
  const input = write('', 'input') as HTMLInputElement;
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  input.type = 'text';
  input.value = 'abc';
  expect(utils.placeCaretAtEndOfInputElement(input)).toBe(true);
  expect(utils.getCaretPositionInElement(input)).toBe(3);
  input.type = 'number';
  // Number inputs have no `selectionStart`, so the caret cannot be placed in them.
  expect([utils.placeCaretAtStartOfInputElement(input), utils.canGetCaretPositionOfElement(input)]).toEqual([false, false]);
  utils.getCaretPositionInElement(input);
  expect(warn).toHaveBeenCalledWith('Getting the caret position is not supported for inputs of type number.');
  warn.mockRestore();
});

test('on phones the browser keeps its own menu for selected text and the caret', () => {
  write('abc');
  const menu = () => ({ target: element }) as any;
  element.focus();
  utils.setTextSelection({ element, fromIndex: 0, toIndex: 2 });
  expect([make().isTextContextMenuEvent(menu()), make(true).isTextContextMenuEvent(menu())]).toEqual([false, true]);
  utils.setCaretPositionInContentEditableElement(element, 1);
  expect(make(true).isTextContextMenuEvent(menu())).toBe(true);
  // The caret is still in the element, but the event is for the body, which is not editable.
  expect(make(true).isTextContextMenuEvent({ target: document.body } as any)).toBe(false);
});
