/*
 * Tests the toast service through its list first, and then together with the drawn stack of
 * toasts. Each test gets a new injector and so an empty list, while the mock that reports drags is
 * shared and set back before each test. Tests of the list compare titles or messages in order,
 * because the order is also that of the stack.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { startAttempt } from '../../../binding/failureToast';
import { ObservableValue } from '../../../binding/observableValue';
import { describedError } from '../../../shared/utils/errorOf';
import { draw, kitInjector, wait } from '../../testing/kit';
import '../scrollpane';
import './index';

const events = { didCursorMoveDuringLastClick: vi.fn(() => false) };
const setUp = () => {
  const injector = kitInjector({
    TavrinGlobalEventService: events,
    $state: { go: vi.fn() },
    TavrinUiDialogService: { openDialogContainers$: ObservableValue([]) },
  });
  return { injector, service: injector.get('ToastService') };
};
beforeEach(() => events.didCursorMoveDuringLastClick.mockReturnValue(false));

test('toasts are stacked, are unique by key, and disappear after a timeout unless prevented', async () => {
  const { service } = setUp();
  const ids = () => service.toasts$.getValue().map(({ title }) => title);
  const first = service.create({ title: 'a', uniqueKey: 'k' });
  // The second call gets the first toast, whose title stays as it was.
  expect(service.create({ title: 'other', uniqueKey: 'k' })).toBe(first);
  service.create({ title: 'b' });
  // Goes before the older toasts, and its timeout is short enough to pass during the wait below.
  service.create({ title: 'top', renderOnTop: true, timeout: 5 });
  expect(ids()).toEqual(['top', 'a', 'b']);
  await wait(30);
  expect(ids()).toEqual(['a', 'b']);

  first.dismiss();
  // Once the toast with this key is dismissed, the key is free for a new one.
  expect(service.create({ title: 'again', uniqueKey: 'k' })).not.toBe(first);
  // An onClose that returns false outlasts a call of dismiss.
  const stubborn = service.create({ title: 'stays', onClose: () => false });
  stubborn.dismiss();
  expect(ids()).toEqual(['b', 'again', 'stays']);
});

test('a failure that happens again is shown once, unless its button belongs to something else', () => {
  const { service } = setUp();
  const fail = (message: string, options = {}) => service.create({ type: 'error', message, ...options });
  fail('Not saved');
  // The two look the same, but each button may act on something different, so both stay.
  fail('Not sent', { showCustomButton: true });
  fail('Not sent', { showCustomButton: true });
  // Replaces the first failure and moves to the end of the list instead of taking the old place.
  const last = fail('Not saved');
  expect(service.toasts$.getValue().map(({ message }) => message)).toEqual(['Not sent', 'Not sent', 'Not saved']);
  last.dismiss();
  expect(service.toasts$.getValue()).toHaveLength(2);
});

test('the message about a failure goes away with the next attempt of the same action', () => {
  const { injector, service } = setUp();
  const messages = () => service.toasts$.getValue().map(({ message }) => message);
  // Without an error the text id itself is the message. With a described error, as in the next
  // line, the description is the message and the name of the action becomes the title.
  startAttempt(injector, { textId: 'LOADING_CHAT_FAILED' })();
  startAttempt(injector, { title: 'Export' })(describedError('The list is too long.'));
  expect(messages()).toEqual(['LOADING_CHAT_FAILED', 'The list is too long.']);
  // The old message goes as soon as the new attempt starts, before its outcome is known. The
  // message about the export stays, since that is another action.
  const tellFailure = startAttempt(injector, { textId: 'LOADING_CHAT_FAILED' });
  expect(messages()).toEqual(['The list is too long.']);
  tellFailure(describedError('The name is taken.'));
  expect(messages()).toEqual(['The list is too long.', 'The name is taken.']);
  expect(service.toasts$.getValue().map(({ title }) => title)).toEqual(['Export', 'LOADING_CHAT_FAILED']);
  // Here the earlier failure had the text id as its title, not as its message, and still has to be
  // found.
  startAttempt(injector, { textId: 'LOADING_CHAT_FAILED' });
  startAttempt(injector, { title: 'Export' });
  expect(messages()).toEqual([]);
});

test('a spinner toast is shown until its promise settles, and returns its result', async () => {
  const { injector, service } = setUp();
  const work = injector.get('$q').defer<string>();
  const result = service.createSpinner(work.promise, { title: 'Saving' });
  expect(service.toasts$.getValue()[0]).toMatchObject({ title: 'Saving', showSpinner: true });
  // A failure must end the spinner as well, and the caller still gets the original reason.
  work.reject('no');
  await expect(result).rejects.toBe('no');
  expect(service.toasts$.getValue()).toEqual([]);
});

test('titles are shown as text, and the buttons work', () => {
  const { injector, service } = setUp();
  const { element, digest, release } = draw(injector, '<div><tavrin-ui-toasts></tavrin-ui-toasts></div>');
  const toasts = () => element.find('.tavrin-ui-toast');
  // preventDefault is the sign that the button has used the click, so the toast around it must not
  // dismiss itself.
  const onCustomButtonClicked = vi.fn((event) => event.preventDefault());
  // onClick: false makes this toast ignore clicks, so it is still there for the update further
  // down.
  const toast = service.create({ title: '<b>Upload</b>', message: 'photo.jpg', showSpinner: true, onClick: false });
  service.create({ title: 'Moved', type: 'success', showCustomButton: true, customButtonText: 'Undo', onCustomButtonClicked });
  digest();
  // Splitting the text at line breaks leaves the visible parts. The tags in the title must appear
  // as characters.
  expect(
    toasts()
      .toArray()
      .map((toast) => toast.textContent!.trim().split(/\s*\n\s*/)),
  ).toEqual([
    ['<b>Upload</b>', 'photo.jpg'],
    ['Moved', 'Undo'],
  ]);
  expect(toasts().eq(1).is('.tavrin-ui-toast-success')).toBe(true);

  // a click on a button that has used it does not dismiss the toast, a drag neither
  toasts().eq(1).find('button')[0].click();
  expect(onCustomButtonClicked).toHaveBeenCalledOnce();
  // Applies to one question only, which the click on the second toast asks. The first toast
  // ignores clicks without asking.
  events.didCursorMoveDuringLastClick.mockReturnValueOnce(true);
  toasts()[1].click();
  toasts()[0].click();
  expect(toasts()).toHaveLength(2);
  // The same click without a drag dismisses the toast.
  toasts()[1].click();
  expect(toasts()).toHaveLength(1);

  // The undefined title must not erase the existing one, while the other fields change.
  toast.update({ type: 'error', title: undefined, showSpinner: false, message: 'The disk is full' });
  digest();
  expect(toasts()[0].textContent).toContain('<b>Upload</b>');
  expect(toasts()[0].textContent).toContain('The disk is full');
  expect(toasts().find('.tvi-spinner')).toHaveLength(0);

  const dismissAll = () => element.find('.tavrin-ui-toasts__dismiss-all');
  // Together with the toast that is left this makes five, enough for the stack to start collapsed.
  for (let count = 2; count <= 5; count++) service.create({ title: String(count) });
  digest();
  // The button to dismiss all is only there once the stack is expanded.
  expect(dismissAll()).toHaveLength(0);
  const isCollapsed = () => element.find('.tavrin-ui-toasts-container--collapsed').length === 1;
  expect(isCollapsed()).toBe(true);
  element.find('.tavrin-ui-toasts__expand')[0].click();
  expect(isCollapsed()).toBe(false);
  service.create({ title: '6' });
  digest();
  // Also removes the toast that ignores clicks, since this calls dismiss directly.
  dismissAll()[0].click();
  expect(toasts()).toHaveLength(0);
  release();
});

test('"Show more" leaves the newest message in sight', async () => {
  const { injector, service } = setUp();
  const { element, digest, release } = draw(injector, '<div><tavrin-ui-toasts></tavrin-ui-toasts></div>');
  // Thirty toasts make the stack long enough that its end is only visible after scrolling.
  for (let count = 1; count <= 30; count++) service.create({ title: String(count) });
  digest();
  element.find('.tavrin-ui-toasts__expand')[0].click();
  const bottomOf = (selector: string) => element.find(selector).last()[0].getBoundingClientRect().bottom;
  // The scrolling happens in a timeout after the click, so the position is checked until it fits.
  // The newest toast is the last one, and its lower edge must not be below that of the container.
  await vi.waitFor(() => expect(bottomOf('.tavrin-ui-toast')).toBeLessThanOrEqual(bottomOf('.tavrin-ui-toasts-container')));
  release();
});
