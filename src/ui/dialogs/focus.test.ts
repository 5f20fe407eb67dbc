/*
 * Checks when a docked dialog may take the focus from the page, using a row with an editable title
 * and a container that is hidden at first.
 */
import { afterEach, expect, test } from 'vitest';
import { makeDialogFocus } from './focus';

afterEach(() => document.body.replaceChildren());

test('a docked dialog takes the focus once it is shown, but not from a title that is being edited', async () => {
  document.body.innerHTML = `<div id="row" tabindex="0" selection-key="row"><span contenteditable="true">Title</span></div>
    <div id="container"><div id="box" tabindex="-1">Details</div></div>`;
  const find = (selector: string) => document.querySelector<HTMLElement>(selector)!;
  const [row, title, container, box] = ['#row', 'span', '#container', '#box'].map(find);
  async function open(meanwhile = () => {}, focused = row) {
    // A hidden box cannot be focused, so an attempt within `enter` fails and the dialog has to
    // wait for a frame in which it is shown.
    container.hidden = true;
    focused.focus();
    makeDialogFocus({ container, box, isOnMobile: false, getCurrentPage: () => undefined }).enter({ isInline: true, isDocked: true });
    meanwhile();
    container.hidden = false;
    for (let frame = 1; frame <= 3; frame++) await new Promise(requestAnimationFrame);
    return document.activeElement;
  }
  expect(await open()).toBe(box);
  // Here the edit begins while the dialog waits. In the next case it is already under way, so
  // `enter` returns without waiting.
  expect(await open(() => title.focus())).toBe(title);
  expect(await open(undefined, title)).toBe(title);
});
