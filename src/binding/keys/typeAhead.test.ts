import { afterEach, expect, test, vi } from 'vitest';
import { holdKeysDuring, holdLate, record, runEditCommand, takeHeldText, whenComposed } from './typeAhead';

afterEach(() => document.body.replaceChildren());

/** Returns whether the key has reached the page immediately. */
const press = (key: string) =>
  (document.activeElement ?? document.body).dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));

test('keys that are pressed during a step are sent in order to the element that is focused afterwards', async () => {
  const [first, second] = [1, 2].map(() => document.body.appendChild(document.createElement('input')));
  first.focus();
  let endStep = () => {};
  const step = new Promise<void>((resolve) => {
    endStep = resolve;
  });
  holdKeysDuring(() => step);
  expect(['a', 'c', 'ArrowLeft', 'b', 'Delete', 'Tab', 'd'].map(press)).not.toContain(true);
  endStep();
  await expect.poll(() => [first.value, second.value]).toEqual(['ab', 'd']);
  await expect.poll(() => press('e')).toBe(true);
});

test('Ctrl+End is held with its modifier, and moves the caret to the end of the text', async () => {
  const field = document.body.appendChild(document.createElement('textarea'));
  field.value = 'one\ntwo';
  field.focus();
  field.setSelectionRange(0, 0);
  holdKeysDuring(async () => {});
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'End', ctrlKey: true, bubbles: true, cancelable: true }));
  press('s');
  await expect.poll(() => field.value).toBe('one\ntwos');
});

test('a delayed character has no code of an arrow key or an input method', async () => {
  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  const codes: number[] = [];
  field.addEventListener('keydown', ({ keyCode }) => codes.push(keyCode));
  holdKeysDuring(async () => {});
  for (const key of "'å") holdLate(record(new KeyboardEvent('keypress', { key, keyCode: key.charCodeAt(0) })));
  await expect.poll(() => field.value).toBe("'å");
  expect(codes).toEqual([0, 0]);
});

test('drops keys if their target does not appear, and releases the keyboard', async () => {
  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  holdKeysDuring(async () => false);
  press('a');
  await expect.poll(() => press('b')).toBe(true);
  expect(field.value).toBe('');
});

test.each([
  ['a click', 'abc', (field: HTMLElement) => field.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))],
  ['a script', 'a', () => {}],
])('never sends keys to a field that was focused by %s', async (_mover, expected, prepare) => {
  const [first, second] = [1, 2].map(() => document.body.appendChild(document.createElement('input')));
  first.focus();
  let isFreeAtOnce = false;
  async function leave() {
    await Promise.resolve();
    prepare(second);
    second.focus();
    isFreeAtOnce = press('d');
  }
  first.addEventListener('input', leave, { once: true });
  holdKeysDuring(async () => {});
  ['a', 'b', 'c'].map(press);
  await expect.poll(() => isFreeAtOnce).toBe(true);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([first.value, second.value]).toEqual([expected, '']);
});

test('Escape stops waiting for a dialog, and what follows is typed when it has closed', async () => {
  const field = document.body.appendChild(document.createElement('input'));
  let close = () => {};
  const cancel = vi.fn(() => new Promise<void>((resolve) => (close = resolve)));
  holdKeysDuring(() => new Promise(() => {}), cancel);
  expect(['a', 'Escape', 'b'].map(press)).toEqual([false, false, false]);
  expect(cancel).toHaveBeenCalledOnce();
  field.focus();
  await Promise.resolve();
  expect([press('c'), field.value]).toEqual([false, '']);
  close();
  await expect.poll(() => field.value).toBe('bc');
});

test('Escape leaves alone what was entered before it', async () => {
  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  const cancel = vi.fn();
  let endStep = () => {};
  holdKeysDuring(() => new Promise<void>((resolve) => (endStep = resolve)), cancel);
  ['a', 'Enter', 'b', 'Escape'].map(press);
  endStep();
  await expect.poll(() => field.value).toBe('ab');
  expect(cancel).not.toHaveBeenCalled();
});

test.each(['कि', '👨‍👩‍👧', '\u0301'])('moves %s, composed during a step, without the letters before it', async (composed) => {
  const [first, second] = ['above', ''].map((text) => {
    const field = document.body.appendChild(document.createElement('div'));
    field.contentEditable = 'true';
    field.textContent = text;
    return field;
  });
  first.focus();
  document.getSelection()?.selectAllChildren(first);
  document.getSelection()?.collapseToEnd();
  holdKeysDuring(async () => {
    window.dispatchEvent(new CompositionEvent('compositionstart'));
    runEditCommand('insertText', composed);
    window.dispatchEvent(new CompositionEvent('compositionend', { data: composed }));
    await whenComposed();
    second.focus();
  });
  await expect.poll(() => [first.textContent, second.textContent]).toEqual(['above', composed]);
});

test('fields that react when Enter is released react to a delayed Enter before the next key', async () => {
  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  const seen: string[] = [];
  field.addEventListener('keyup', ({ key }) => seen.push(`${key}: ${field.value}`));
  holdKeysDuring(async () => {});
  ['a', 'Enter', 'b'].map(press);
  await expect.poll(() => field.value).toBe('ab');
  expect(seen).toEqual(['Enter: a']);
});

test('text taken from the held keys keeps apart what was meant for several cells', () => {
  holdKeysDuring(async () => {});
  for (const key of ['2', '4', '.', '1', 'Backspace', '1', 'Tab', '1', '0', 'Enter', '7']) press(key);
  expect(takeHeldText()).toBe('24.1\t10\n7');
});
