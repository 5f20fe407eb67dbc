import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ObservableValue } from '../../../binding/observableValue';
import type { InlineEditHandle } from '../../contracts';
import { draw, kitInjector } from '../../testing/kit';
import '../../../framework/styleSheets';
import '../scrollpane';
import './later';

let release = () => {};
afterEach(() => release());

function start(attributes = '', { provide = {}, scope = {}, markup = 'Unpack the crates' } = {}) {
  const injector = kitInjector({ globals: { isMobileApp: false }, mobileAppIsPaused$: ObservableValue(false), ...provide });
  const onEditEnd = vi.fn<(...values: any[]) => unknown>();
  const drawn = draw(
    injector,
    `<div tavrin-inline-edit-container style="position: fixed; left: 0; top: 0; font: 20px monospace">
      <p style="width: 400px; margin: 0" tavrin-inline-edit on-edit-end="onEditEnd(newValue, oldValue, keyCode, caretPosition)"
        ${attributes}>${markup}</p>
      <button tavrin-inline-edit-trigger>Edit</button><input aria-label="elsewhere" />
    </div>`,
    { onEditEnd, ...scope },
  );
  release = drawn.release;
  const text = drawn.element.find('p');
  const input = () => drawn.element.find('.tavrin-inline-edit-input')[0];
  const hasKeys = () => vi.waitFor(() => expect(text.data('tavrinInlineEditApi').hasKeyListenerAccess()).toBe(true));
  return {
    ...drawn,
    injector,
    onEditEnd,
    input,
    text,
    handle: () => text.data('tavrinInlineEditApi') as InlineEditHandle,
    /** Waits until the edit has received the keys, which takes a turn of the event loop. */
    async open(options?: { selectText?: boolean; caretPosition?: number }) {
      text.data('tavrinInlineEditApi').start(options);
      if (input()) await hasKeys();
    },
    hasKeys,
    closed: () => vi.waitFor(() => expect(input()).toBeUndefined()),
  };
}

test('a click sets the caret at its position; Enter saves the text, which stays without the keys until that is done', async () => {
  const { element, text, input, onEditEnd, closed, hasKeys, handle } = start();
  let finish = () => {};
  onEditEnd.mockImplementation(() => new Promise<void>((resolve) => (finish = resolve)));
  await userEvent.click(text[0], { position: { x: 73, y: 12 } });
  expect(document.activeElement).toBe(input());
  expect([text[0].offsetParent !== null, element.hasClass('tavrin-inline-edit-in-progress')]).toEqual([false, true]);
  await hasKeys();
  await userEvent.keyboard('! {Backspace}{Enter}');
  expect(onEditEnd.mock.calls).toEqual([['Unpack! the crates', 'Unpack the crates', 13, 7]]);
  expect(document.activeElement).toBe(document.body);
  // the menu of a card would return the focus to it
  expect(handle().getInputElement()).toBe(null);
  await userEvent.click(element.find('input')[0]);
  expect(input()).toBeTruthy();
  finish();
  await closed();
  expect([text[0].offsetParent !== null, element.hasClass('tavrin-inline-edit-in-progress')]).toEqual([true, false]);
  expect(onEditEnd).toHaveBeenCalledTimes(1);
});

test('a click also sets the caret where the browser does not, since the text can be dragged', async () => {
  const { text, onEditEnd, hasKeys } = start('draggable="true"');
  await userEvent.click(text[0], { position: { x: 73, y: 12 } });
  await hasKeys();
  await userEvent.keyboard('!{Enter}');
  expect(onEditEnd.mock.calls).toEqual([['Unpack! the crates', 'Unpack the crates', 13, 7]]);
});

test.each<[name: string, attributes: string, keys: string, expected: unknown[] | undefined]>([
  ['Escape restores', '', 'x{Escape}', ['ab', 'ab', 27]],
  ['unchanged it does not ask', 'confirm-reset-on-escape', 'x{Backspace}{Escape}', ['ab', 'ab', 27]],
  ['Shift and Enter break the line', 'multiline', 'x{Shift>}{Enter}{/Shift}y{Enter}', ['abx\ny', 'ab', 13]],
  ['keys that it does not accept are not its own', 'accept-key-event="event.keyCode !== 13"', 'x{Enter}', undefined],
  ['whoever uses it says what Enter does', 'submit-on-enter="event.ctrlKey"', 'x{Control>}{Enter}{/Control}', ['abx', 'ab', 13]],
  ['a placeholder is no text', 'value-is-placeholder="true"', 'x{Enter}', ['x', '', 13]],
])('%s', async (_name, attributes, keys, expected) => {
  const { open, onEditEnd } = start(attributes, { markup: 'ab' });
  await open();
  await userEvent.keyboard(keys);
  expect(onEditEnd.mock.calls[0]?.slice(0, 3)).toEqual(expected);
});

test.each([
  ['saved', 'abx'],
  ['discarded', 'ab'],
])('a changed text is %s after a confirmation, during which the edit continues', async (answer, expected) => {
  let settle = (_isToBeSaved: boolean) => {};
  const askToSave = () =>
    new Promise<string>((resolve) => {
      settle = (isToBeSaved) => resolve(isToBeSaved ? 'save' : 'discard');
    });
  const { open, onEditEnd, input, element, closed } = start('confirm-reset-on-escape', {
    markup: 'ab',
    provide: { TavrinConfirmService: { askToSave } },
  });
  await open();
  await userEvent.keyboard('x{Escape}');
  await userEvent.click(element.find('input')[0]);
  expect([input()?.textContent, onEditEnd.mock.calls.length]).toEqual(['abx', 0]);
  settle(answer === 'saved');
  await closed();
  expect(onEditEnd.mock.calls.map((call) => call.slice(0, 3))).toEqual([[expected, 'ab', 27]]);
});

test('every edit ends once: if it is rejected, left, cancelled or removed', async () => {
  const scope = { onEditStart: vi.fn<() => unknown>(() => false) };
  const { open, onEditEnd, input, element, handle, closed, injector, text, hasKeys } = start('on-edit-start="onEditStart()"', {
    markup: 'ab',
    scope,
  });
  const ends = () => onEditEnd.mock.calls.splice(0).map(([newValue, oldValue]) => [newValue, oldValue]);
  await open();
  expect([input(), ends()]).toEqual([undefined, [['ab', 'ab']]]);

  scope.onEditStart.mockReturnValue({ value: '**ab**' });
  await userEvent.click(element.find('button')[0]);
  await hasKeys();
  await userEvent.keyboard('c');
  await userEvent.click(element.find('input')[0]);
  await closed();
  expect(ends()).toEqual([['**ab**c', '**ab**']]);

  await open({ selectText: true });
  await userEvent.keyboard('c');
  expect(handle().getValue()).toBe('c');
  handle().setKeepOpen(true);
  handle().end();
  expect(ends()).toEqual([]);
  handle().setKeepOpen(false);
  handle().abort();
  expect(ends()).toEqual([['**ab**', '**ab**']]);
  await closed();

  onEditEnd.mockImplementation(() => {
    throw new Error('not stored');
  });
  await open();
  handle().setValue('gone');
  release();
  expect(ends()).toEqual([['gone', '**ab**']]);
  await vi.waitFor(() => expect(injector.get('TavrinGlobalEventService').isExclusiveKeyListenerAccessRequested()).toBe(false));
  expect(text.data('tavrinInlineEditApi')).toBeFalsy();
});

test.each([false, true])('pastes plain text, and asks before the page ends unless the text has a draft (%s)', async (hasDraft) => {
  const onEdit = vi.fn();
  const { open, input } = start('on-edit="onEdit(value)" on-edit-start="{ value: text, hasDraft: hasDraft }"', {
    markup: 'ab',
    scope: { onEdit, text: 'ab', hasDraft },
  });
  await open();
  const leave = () => {
    const event = new Event('beforeunload', { cancelable: true });
    window.dispatchEvent(event);
    return event.defaultPrevented;
  };
  expect(leave()).toBe(false);
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', '<b>c</b>');
  clipboardData.setData('text/html', '<b>c</b>');
  input().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  expect(input().innerHTML).toBe('ab&lt;b&gt;c&lt;/b&gt;');
  await vi.waitFor(() => expect(onEdit).toHaveBeenLastCalledWith('ab<b>c</b>'));
  expect(leave()).toBe(!hasDraft);
});

test.each([5, 30, undefined])('a long text opens at the caret, also on an empty line: %s', async (emptyLine) => {
  const lines = Array.from({ length: 60 }, (_, index) => (index === emptyLine ? '' : `Line ${index}`));
  const { open, input, text } = start('multiline', { markup: lines.join('\n') });
  text[0].style.whiteSpace = 'pre-wrap';
  await open(emptyLine ? { caretPosition: lines.slice(0, emptyLine).join('\n').length + 1 } : {});
  const { scrollTop, scrollHeight, clientHeight } = input();
  const top = ((emptyLine ?? 59) / 60) * scrollHeight;
  expect(top).toBeGreaterThanOrEqual(scrollTop);
  expect(top + scrollHeight / 60).toBeLessThanOrEqual(scrollTop + clientHeight);
});
