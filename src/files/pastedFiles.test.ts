/*
 * Dispatches made-up paste events to check which pastes reach the subscribers of `onFilesPasted`
 * and which are left to the browser.
 */
import { expect, test, vi } from 'vitest';
import { onFilesPasted } from './pastedFiles';

/**
 * Returns true if the files were taken over. The event must bubble to reach the listener on the
 * document, and be cancelable for `defaultPrevented` to change.
 */
function paste(fill: (data: DataTransfer) => void) {
  const clipboardData = new DataTransfer();
  fill(clipboardData);
  const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
  document.body.dispatchEvent(event);
  return event.defaultPrevented;
}

test('all subscribers receive pasted files; text from office applications stays text', () => {
  const picture = new File(['x'], 'a.png', { type: 'image/png' });
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const received = vi.fn();
  const ends = [
    onFilesPasted(() => {
      throw new Error('broken');
    }),
    onFilesPasted(received),
  ];
  expect(paste((data) => data.items.add(picture))).toBe(true);
  // The first subscriber threw, yet the second one still got the file.
  expect(error).toHaveBeenCalledTimes(1);
  expect(received.mock.calls[0][0].map(({ name }: File) => name)).toEqual(['a.png']);

  expect(paste((data) => data.setData('text/plain', 'words'))).toBe(false);
  // Holds the same picture as before, so only the markup makes the difference.
  const fromOffice = (data: DataTransfer) => {
    data.items.add(picture);
    data.setData('text/html', '<html xmlns:o="urn:schemas-microsoft-com:office:office">');
  };
  expect(paste(fromOffice)).toBe(false);
  for (const end of ends) end();
  // With the last subscriber gone, the document's listener is removed too.
  expect(paste((data) => data.items.add(picture))).toBe(false);
  expect(received).toHaveBeenCalledTimes(1);
  error.mockRestore();
});
