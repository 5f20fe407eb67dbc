/*
 * Runs the input widgets in a browser and checks which keys a focused field claims, when it
 * reports or clears its text, and where focus and caret end up. `setUp` replaces the services
 * around the fields with small stubs that share two maps, one for key claims and one for drafts. A
 * test draws markup with that injector, types or dispatches events, and then reads the field, the
 * bound value or the claims. Short waits stand where the widgets work with timers or digests.
 * `release` ends the scope, which some tests use as a step of its own.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ObservableValue } from '../../../binding/observableValue';
import { draw, kitInjector, wait } from '../../testing/kit';
import '../dynamicInput/later';
import './index';

/** Records the keys that the focused field handles. */
function setUp(provide = {}) {
  // Holds the predicate of a field from its focus to its blur. With an empty map, `wants` reports
  // false for letters too.
  const accesses = new Map<unknown, (event: any) => unknown>();
  const stored = new Map<string, string>();
  const injector = kitInjector({
    EventKeyCodes: { Enter: 13, ESC: 27 },
    ShortcutService: { isGlobalSearch: () => false },
    TavrinGlobalEventService: {
      requestExclusiveKeyListenerAccess: (identifier: unknown, accepts: (event: any) => unknown) => accesses.set(identifier, accepts),
      releaseExclusiveKeyListenerAccess: (identifier: unknown) => accesses.delete(identifier),
      hasKeyListenerAccess: (identifier: unknown, event: any) => Boolean(accesses.get(identifier)?.(event)),
    },
    TextDrafts: {
      // Uses `has`, because a draft saved as an empty text is not the same as a missing draft,
      // which gives null.
      get: (key: string) => (stored.has(key) ? { text: stored.get(key) } : null),
      set: (key: string, { text }: { text: string }) => stored.set(key, text),
    },
    TavrinFileService: { shouldPastedTextBeIgnored: (data: DataTransfer) => data.types.includes('Files') },
    utils: {
      getPlainTextValueOfContentEditableElement: ({ element, trim }: any) => (trim ? element.text().trim() : element.text()),
      placeCaretAtEndOfContentEditableElement: (element: JQLite) => getSelection()!.collapse(element[0], element[0].childNodes.length),
      // Unlike an assignment to `textContent`, this command fires an `input` event, so listeners
      // notice the text as if it had been typed.
      insertTextAtCaretPosition: (text: string) => document.execCommand('insertText', false, text),
    },
    ...provide,
  });
  // Asks the predicates directly instead of pressing keys, so checking the claims changes nothing
  // in the field. The predicates see an object with nothing but `keyCode`.
  const wants = (keyCode: number) => [...accesses.values()].some((accepts) => accepts({ keyCode }));
  return { injector, stored, wants: () => ({ enter: wants(13), escape: wants(27), letter: wants(65) }) };
}

test('a field that is cleared by Enter passes on its text first', async () => {
  const { injector, wants } = setUp();
  const model$ = ObservableValue('');
  const onEnter = vi.fn();
  const { element, release } = draw(
    injector,
    '<div><input tavrin-ui-input tav-model="model$" on-enter="onEnter(value)" reset-on-enter reset-on-esc /></div>',
    { model$, onEnter },
  );
  const input = element.find('input')[0] as HTMLInputElement;
  // as in a dialog that is closing
  element[0].inert = true;
  // jQuery runs the focus handlers although an inert field cannot take the focus. The field must
  // compare itself with `document.activeElement` first, or it would claim keys that it never
  // receives.
  element.find('input').trigger('focus');
  expect(wants().letter).toBe(false);
  element[0].inert = false;
  await userEvent.click(input);
  // Both reset attributes claim their key only while there is text to clear. The empty field
  // leaves Enter and Escape to the dialog.
  expect(wants()).toEqual({ enter: false, escape: false, letter: true });
  await userEvent.keyboard('abc');
  expect(wants()).toEqual({ enter: true, escape: true, letter: true });
  await userEvent.keyboard('{Enter}');
  // The text is cleared in a timeout after the key event, so the empty value can only be checked
  // after a pause.
  await wait(20);
  expect(onEnter.mock.calls).toEqual([['abc']]);
  expect([input.value, model$.getValue()]).toEqual(['', '']);

  // the key that opened a dialog is still pressed when its field receives the focus
  input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode: 13, repeat: true, bubbles: true }));
  // A repeated keydown starts no wait for the release, so this keyup finds no pending call and the
  // count stays at one.
  input.dispatchEvent(new KeyboardEvent('keyup', { key: 'Enter', keyCode: 13, bubbles: true }));
  expect(onEnter).toHaveBeenCalledOnce();

  // the next letter is often pressed before Enter is released
  await userEvent.keyboard('de{Enter>}f');
  // The keydown of "f" already triggers the pending call. The value is "de" because it was read
  // when Enter went down, not when the call ran.
  expect(onEnter.mock.lastCall).toEqual(['de']);
  expect(onEnter.mock.calls).toHaveLength(2);
  // The first key event after Enter removed the listeners, so the release itself must not report a
  // second time.
  await userEvent.keyboard('{/Enter}');
  expect(onEnter.mock.calls).toHaveLength(2);

  // other listeners for the same Escape key still see the text, and ignore the key
  await userEvent.keyboard('x');
  const seen: boolean[] = [];
  const dialog = () => seen.push(wants().escape);
  // A listener on the window runs after those on the field and the document. It sees `true` only
  // if the field postpones its reset until the event is over.
  window.addEventListener('keydown', dialog);
  await userEvent.keyboard('{Escape}');
  window.removeEventListener('keydown', dialog);
  await wait(20);
  expect([seen, input.value]).toEqual([[true], '']);
  release();
  // The field still had the focus, so its claim ends with the scope and not through a blur.
  expect(wants()).toEqual({ enter: false, escape: false, letter: false });
});

test('an Enter right after a letter is handled after the change', async () => {
  const { injector } = setUp();
  const onChange = vi.fn();
  const { element, release } = draw(injector, '<div><input tavrin-ui-input on-change="onChange(value)" /></div>', { onChange });
  const input = element.find('input')[0] as HTMLInputElement;
  input.value = 'a';
  input.dispatchEvent(new Event('input', { bubbles: true }));
  const seen: unknown[] = [];
  // By the time the event bubbles up to the window, the field has handled Enter. The calls are
  // copied at that moment, before the digest could report the change.
  window.addEventListener('keydown', () => seen.push(...onChange.mock.calls), { once: true });
  input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode: 13, bubbles: true }));
  await wait(20);
  // The change is reported once, during the keydown. The call that was scheduled for the digest
  // then finds nothing left to report.
  expect([seen, onChange.mock.calls]).toEqual([[['a']], [['a']]]);
  release();
});

test.each([
  ['', { enter: false, escape: false, letter: true }],
  ['on-enter="x()"', { enter: true, escape: false, letter: true }],
  ['blur-on-esc', { enter: false, escape: true, letter: true }],
  ['request-exclusive-key-listener-access="always"', { enter: true, escape: true, letter: true }],
  ['request-exclusive-key-listener-access="false"', { enter: false, escape: false, letter: false }],
])('a focused field with "%s" receives the keys that it needs', (attributes, expected) => {
  // The last two cases differ in kind: "always" accepts keys without looking at the text, while
  // "false" makes no claim at all, so that even letters are not accepted.
  const { injector, wants } = setUp();
  const { element, release } = draw(injector, `<div><input tavrin-ui-input ${attributes} /></div>`);
  element.find('input')[0].focus();
  expect(wants()).toEqual(expected);
  release();
});

test('a growing field keeps its unsent text, and pastes plain text', async () => {
  const { injector, stored } = setUp();
  stored.set('draft', 'kept');
  const onEnter = vi.fn();
  const onBlur = vi.fn();
  const model$ = ObservableValue('');
  const { element, release } = draw(
    injector,
    `<div><tavrin-ui-dynamic-input tav-model="model$" initial-value="'first'" storage-key="'draft'" placeholder="Write"
      on-enter="onEnter(value)" on-blur="onBlur($event, value)" reset-on-enter></tavrin-ui-dynamic-input></div>`,
    { model$, onEnter, onBlur },
  );
  const field = element.find('.tavrin-ui-dynamic-input')[0];
  // The stored draft wins over the initial value "first" and also reaches the model.
  expect([field.textContent, model$.getValue()]).toEqual(['kept', 'kept']);

  field.focus();
  // Selects "kept", so that the paste replaces it instead of adding to it.
  getSelection()!.selectAllChildren(field);
  const paste = (data: DataTransfer) => {
    const event = new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true });
    field.dispatchEvent(event);
    // A dispatched paste event inserts nothing by itself. If the default is prevented, the field
    // has taken over the paste.
    return event.defaultPrevented;
  };
  const text = new DataTransfer();
  // The plain text contains the tags as characters. Had the field inserted the HTML flavour, its
  // text would be "bold" without tags.
  text.setData('text/plain', '<b>bold</b>');
  text.setData('text/html', '<b>bold</b>');
  expect(paste(text)).toBe(true);
  expect([model$.getValue(), stored.get('draft')]).toEqual(['<b>bold</b>', '<b>bold</b>']);
  const files = new DataTransfer();
  // A file adds "Files" to the types, which the stub of the file service answers with true. The
  // field must then leave the event alone.
  files.items.add(new File(['x'], 'x.txt'));
  expect(paste(files)).toBe(false);

  await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
  expect(onEnter).not.toHaveBeenCalled();
  await userEvent.keyboard('{Enter}');
  expect(onEnter.mock.calls).toEqual([['<b>bold</b>']]);
  // Checks `innerHTML`, because a leftover line break element would not show up in the text.
  expect([field.innerHTML, stored.get('draft')]).toEqual(['', '']);

  release();
  // Ending the scope while the field has the focus counts as leaving it, but there is no event to
  // pass on.
  expect(onBlur).toHaveBeenLastCalledWith(null, '');
});

test('the caret stays in its place while another element has the focus, or the field is moved', async () => {
  const { injector } = setUp();
  const model$ = ObservableValue('one two');
  const markup = '<div><tavrin-ui-dynamic-input tav-model="model$"></tavrin-ui-dynamic-input><button></button></div>';
  const { element, release } = draw(injector, markup, { model$ });
  const field = element.find('.tavrin-ui-dynamic-input')[0];
  field.focus();
  // Puts the caret behind "one", at offset 3 of the text node.
  getSelection()!.collapse(field.firstChild, 3);
  element.find('button')[0].focus();
  field.focus();
  await userEvent.keyboard('!');
  expect(model$.getValue()).toBe('one! two');

  // such as the column of a board that gets another place
  element[0].append(field);
  // Appending the field again removes it from its old place first, which costs it the focus and
  // the selection. The next "!" must still land behind the first one.
  field.focus();
  await userEvent.keyboard('!');
  expect(model$.getValue()).toBe('one!! two');

  // such as a text that comes back by undo
  model$.setValue('three');
  // The old offset means nothing in a text that was replaced from outside, so typing continues at
  // its end.
  await userEvent.keyboard('!');
  expect(model$.getValue()).toBe('three!');
  release();
});

test('autofocus waits, selects the text, can be disabled, and leaves the caret in a field that was clicked meanwhile', async () => {
  const { injector } = setUp();
  const { element, release } = draw(
    injector,
    `<div>
      <p tavrin-ui-autofocus timeout-before-focus="20" select-text-on-focus><input value="name" /></p>
      <p tavrin-ui-autofocus="false"><input /></p>
    </div>`,
  );
  const [first] = element.find('input').toArray() as HTMLInputElement[];
  // The delay of 20 ms has not passed yet. The pause of 50 ms below leaves a margin.
  expect(document.activeElement).not.toBe(first);
  await wait(50);
  expect(document.activeElement).toBe(first);
  expect([first.selectionStart, first.selectionEnd]).toEqual([0, 4]);
  // Without a delay the focus would move during `draw`, so the check can follow at once.
  const second = draw(injector, '<div><p tavrin-ui-autofocus steal-focus="false"><input /></p></div>');
  expect(document.activeElement).toBe(first);
  second.release();
  release();

  const late = draw(injector, '<p tavrin-ui-autofocus></p>');
  // The directive found no field when it was linked and now looks again in each animation frame.
  late.element.append('<input>');
  await vi.waitFor(() => expect(document.activeElement).toBe(late.element.find('input')[0]));
  late.release();

  const dialog = draw(
    injector,
    '<div class="tavrin-ui-dialog-window"><input tavrin-ui-autofocus timeout-before-focus="20" /><input id="clicked" /></div>',
  );
  const clicked = dialog.element.find('#clicked')[0];
  // The field gets the focus after the delay has begun, which marks the user as busy in this
  // dialog.
  clicked.focus();
  await wait(50);
  expect(document.activeElement).toBe(clicked);
  dialog.release();

  // The attribute alone is not enough on a phone. Without an explicit opt-in, the directive stops
  // before it looks for a field.
  const phone = draw(setUp({ tavrinIsOnMobile: true }).injector, '<div><p tavrin-ui-autofocus><input /></p></div>');
  expect(document.activeElement).toBe(document.body);
  phone.release();
});

test('a number keeps its comma and ignores the wheel, and pasted lines do not become a single number', async () => {
  const { element, release } = draw(
    setUp().injector,
    '<div><input type="number" tavrin-ui-input /><input inputmode="decimal" tavrin-ui-input /></div>',
    {},
  );
  const [number, decimal] = element.find('input').toArray() as HTMLInputElement[];
  await userEvent.click(number);
  await userEvent.keyboard('1,5');
  expect(number.value).toBe('1.5');
  // `dispatchEvent` returns false if a handler prevented the default. The handler exists only
  // while the number field has the focus, so this must come before the click on the other field.
  expect(number.dispatchEvent(new WheelEvent('wheel', { cancelable: true }))).toBe(false);
  await userEvent.click(decimal);
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', '120\n250\n');
  decimal.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  // The line break at the end is trimmed before the lines are split, so two lines give "120; 250"
  // without a trailing semicolon.
  expect(decimal.value).toBe('120; 250');
  release();
});
