/*
 * Checks how subscribers are counted, called and removed, with the array `calls` and the spies as
 * records of what ran. The first test follows the setup and teardown functions, the second changes
 * the subscriptions from within a running callback.
 */
import { expect, test, vi } from 'vitest';
import { logger } from '../logger';
import { ChangeCallbackMixin } from './changeCallback';

test('calls the setup with the first subscriber and the teardown after the last one', () => {
  const calls: string[] = [];
  const changes = ChangeCallbackMixin<number>({
    onFirstSubscription: () => calls.push('open'),
    onLastSubscriptionRemoved: () => calls.push('close'),
  });
  const listen = () => {};
  const end = changes.onChange(listen);
  changes.onChange(listen);
  expect(changes.getSubscriptionCount()).toBe(1);
  end();
  expect(calls).toEqual(['open', 'close']);

  const endAgain = changes.onChange(listen);
  // The first subscription has already ended, so its function removes nothing, although the same
  // `listen` is subscribed again.
  end();
  expect(changes.getSubscriptionCount()).toBe(1);
  endAgain();
  expect(calls).toEqual(['open', 'close', 'open', 'close']);

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  changes.onChange(undefined as any)();
  expect(warn).toHaveBeenCalledOnce();
  expect(calls).toHaveLength(4);
});

test('callbacks can subscribe, unsubscribe and fail while they are called', () => {
  const error = vi.spyOn(logger, 'error').mockImplementation(() => {});
  const calls: string[] = [];
  const changes = ChangeCallbackMixin<string>();
  changes.onChange(() => {
    endSecond();
    changes.onChange(late);
    throw new Error('broken');
  });
  const endSecond = changes.onChange((value) => calls.push(`second ${value}`));
  const late = (value: string) => calls.push(`late ${value}`);

  // For 'a', the list was fixed before the first callback ran: `second` still gets the value, and
  // `late` must wait until 'b'.
  expect(changes.triggerChange('a')).toBe('a');
  changes.triggerChange('b');
  expect(calls).toEqual(['second a', 'late b']);
  expect(error).toHaveBeenCalledTimes(2);
});
