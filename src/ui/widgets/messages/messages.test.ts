/*
 * Draws the alert and the copy widgets with the test kit and works them only through their
 * rendered buttons. The results are read from the page's scope, the remaining elements and the
 * recorded callbacks. Each test releases its page at the end.
 */
import { expect, test, vi } from 'vitest';
import { draw, kitInjector } from '../../testing/kit';
import './later';

test('a message is closed by its button or after a timeout, and calls the callback; the button can be hidden', async () => {
  const injector = kitInjector();
  const onClose = vi.fn();
  const page = draw(
    injector,
    `<div><tavrin-ui-alert message="first" options="{ onClose: onClose }"></tavrin-ui-alert
      ><tavrin-ui-alert message="second" options="{ timeout: 50, closable: false }" type="success"></tavrin-ui-alert></div>`,
    { first: 'Not saved', second: 'Saved', onClose },
  );
  const boxes = () => page.element.find('.tavrin-ui-alert').get();
  expect(boxes().map((box) => [box.className.match(/alert-\w+/)?.[0], box.querySelectorAll('button').length])).toEqual([
    ['alert-error', 1],
    ['alert-success', 0],
  ]);
  // Only the first alert has a button, so this click closes that one alone. The two-way binding of
  // `message` carries `undefined` back to `first`.
  page.element.find('button').trigger('click');
  expect(page.scope.first).toBeUndefined();
  expect(onClose).toHaveBeenCalledOnce();
  // The second alert goes by its 50 ms timeout, so the empty page has to be awaited.
  await vi.waitFor(() => expect(boxes()).toHaveLength(0));
  page.release();
});

test('copies the text of the field, and does nothing if the field is empty', () => {
  const copyToClipboardWithToast = vi.fn();
  const page = draw(
    kitInjector({ utils: { copyToClipboardWithToast } }),
    `<div><span tavrin-ui-copy-to-clipboard><input value="a link"></span>
      <span tavrin-ui-copy-to-clipboard selector=".second"><input value="first"><input class="second"></span>
      <tavrin-ui-clipboard-button get-text="text"></tavrin-ui-clipboard-button></div>`,
    { text: 'a text' },
  );
  page.element.find('button').trigger('click');
  // The click reaches all buttons at once. The widget with `.second` finds an empty field and adds
  // no call between the other two.
  expect(copyToClipboardWithToast.mock.calls).toEqual([['a link'], ['a text']]);
  page.release();
});
