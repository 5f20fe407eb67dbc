import { afterEach, expect, test, vi } from 'vitest';
import { holdKeysForDialog } from './dialogKeys';

afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

test('keys wait for the field of a dialog that is still loading its content', async () => {
  vi.useFakeTimers();
  const dialog = document.body.appendChild(document.createElement('div'));
  dialog.className = 'tavrin-ui-dialog-window';
  dialog.tabIndex = -1;
  const press = (key: string) =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  holdKeysForDialog({ closed: new Promise(() => {}), hasField: true });
  press('a');
  dialog.focus();
  press('b');
  await vi.advanceTimersByTimeAsync(4000);
  press('c');
  const field = dialog.appendChild(document.createElement('input'));
  field.focus();
  await vi.advanceTimersByTimeAsync(100);
  expect(field.value).toBe('abc');
});
