/*
 * Checks where the focus goes when a key press removes the focused element, and which keys are
 * swallowed after a text field has disappeared. The tests play the part of the screen by changing
 * the DOM themselves after a key. Importing the module registers its listeners on the window and
 * the document, so there is nothing to call.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import './keepFocus';

/**
 * The class makes the module watch this element for removed nodes, as it does for a dialog.
 */
const page = document.createElement('div');
page.className = 'tavrin-ui-dialog__page';
const find = (id: string) => page.querySelector<HTMLElement>(`#${id}`)!;
const row = (name: string) =>
  `<li id="${name}"><button id="open-${name}">Open</button><button id="delete-${name}"><i class="tvi-delete"></i></button></li>`;

beforeEach(() => document.body.append(page));
afterEach(() => page.remove());

/** Returns whether the page lets the key through to its handlers. */
function press(key: string) {
  let isHandled = false;
  const target = document.activeElement!;
  const onKey = () => {
    isHandled = true;
  };
  document.body.addEventListener('keydown', onKey, { once: true });
  target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  // A swallowed key never reaches the body, so the listener would otherwise remain and react to
  // the next key.
  document.body.removeEventListener('keydown', onKey);
  return isHandled;
}

test('in a dialog, the next key after a deletion or a saved value is for the element in the same place', async () => {
  page.innerHTML = `<ul>${['a', 'b', 'c'].map(row).join('')}</ul><p><input id="website" style="width: 300px"></p>`;
  find('delete-b').focus();
  // The key press records the position of the button. After the deletion, row c moves up to it,
  // and its delete button is passed over in favour of the other one.
  press('Enter');
  find('b').remove();
  await expect.poll(() => document.activeElement?.id).toBe('open-c');

  find('website').focus();
  press('1');
  press('Enter');
  find('website').outerHTML = '<div id="saved" tabindex="0" style="width: 320px; padding: 5px"><a href="/1">1</a></div>';
  await expect.poll(() => document.activeElement?.id).toBe('saved');
});

test('the rest of a text whose field was deleted by another user does nothing', async () => {
  page.innerHTML = '<p><input id="title"></p><button id="next">Next</button>';
  find('title').focus();
  expect(press('a')).toBe(true);
  find('title').remove();
  // a list selects the next entry
  find('next').focus();
  // Enter ends the ignored text but is swallowed itself, so only the second Enter reaches the
  // button.
  expect(['b', ' ', 'Delete', 'Enter'].map(press)).toEqual([false, false, false, false]);
  expect(press('Enter')).toBe(true);
});

test('keys work again after a pause, and at once if the user has left the field by the browser or a screen reader', async () => {
  const typeAndRemove = () => {
    page.innerHTML = '<p><input id="title"></p><button id="next">Next</button>';
    find('title').focus();
    press('a');
    find('title').remove();
  };
  for (const type of ['popstate', 'click']) {
    typeAndRemove();
    window.dispatchEvent(new Event(type));
    expect(press('Tab')).toBe(true);
  }
  typeAndRemove();
  // Arrow keys pass without ending the ignored text, so the letter after one is still swallowed.
  expect(['ArrowDown', 'b'].map(press)).toEqual([true, false]);
  // The focus only moves 1000 milliseconds after the last swallowed key, so this has to wait
  // longer than that.
  await expect.poll(() => document.activeElement?.id, { timeout: 3000 }).toBe('next');
  expect(press(' ')).toBe(true);
});
