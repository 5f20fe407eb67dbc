/*
 * Checks what the subscription service caches, when it announces a change and how it treats
 * failures, with a stubbed REST client. Both tests share one injector and thereby one cache, so
 * the second one uses an entry that the first has not touched.
 */
import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../binding/observableValue';
import { sendEvent, testInjector } from '../framework/testing';
import '../workspaces/lists/subscriptionModelService';
import './subscriptionService';

const rest = { get: vi.fn(), post: vi.fn(), delete: vi.fn() };
const toast = vi.fn();
/**
 * Read on each call of the stub, so a test can switch the role in between.
 */
let isGuest = false;
const injector = testInjector({
  modules: ['tavrin.subscriptions'],
  provide: {
    $translate: { instant: (id: string) => id },
    AuthenticationService: { isGuest: () => isGuest, currentUser$: ObservableValue({ id: 1 }) },
    TavrinRest: rest,
    TavrinUiDialogService: {},
    ToastService: { ERROR: 'error', create: toast },
  },
});

test('each subscription is requested once, and failures change nothing', async () => {
  const service = injector.get('SubscriptionService');
  const changed = vi.fn();
  service.onChange(changed);
  isGuest = true;
  expect([await service.isUserSubscribedToList(1), await service.isUserSubscribedToEntry(1, 2)]).toEqual([false, false]);
  expect(rest.get).not.toHaveBeenCalled();

  isGuest = false;
  rest.get.mockRejectedValueOnce(new Error('offline')).mockResolvedValue({ id: 1 });
  // The first request fails, which answers false but is not cached. The second asks again and gets
  // true, and the third is answered from the cache, so two requests are made.
  expect([
    await service.isUserSubscribedToList(1),
    await service.isUserSubscribedToList(1),
    await service.isUserSubscribedToList(1),
  ]).toEqual([false, true, true]);
  expect(rest.get.mock.calls).toEqual([['users/me/subscriptions/lists/1'], ['users/me/subscriptions/lists/1']]);

  rest.delete.mockRejectedValueOnce({ data: { error: { description: 'Not now' } } });
  await service.unsubscribeMeFromList(1);
  expect(toast).toHaveBeenCalledWith({ type: 'error', title: 'BUTTONS.UNSUBSCRIBE', message: 'Not now', showOkayButton: true });
  // The failed deletion leaves the cached true in place and announces nothing.
  expect([await service.isUserSubscribedToList(1), changed.mock.calls.length]).toEqual([true, 0]);

  // A response without a subscription counts as not subscribed, yet the change is announced.
  rest.post.mockResolvedValue(null);
  await service.subscribeMeToEntry(1, 5);
  expect([await service.isUserSubscribedToEntry(1, 5), changed.mock.calls.length]).toEqual([false, 1]);
  // A push message updates the cache directly, so the answer changes without a request.
  sendEvent(injector.get('$rootScope'), 'socket::push::subscriptions', { action: 'create', data: [{ listId: 1, listEntryId: 5 }] });
  expect([await service.isUserSubscribedToEntry(1, 5), changed.mock.calls.length]).toEqual([true, 2]);
  sendEvent(injector.get('$rootScope'), 'socket::push::subscriptions', { action: 'delete', data: [{ listId: 1, listEntryId: 5 }] });
  expect([await service.isUserSubscribedToEntry(1, 5), changed.mock.calls.length]).toEqual([false, 3]);
  expect(() => injector.get('SubscriptionModelService').createListSubscriptionForMe(0)).toThrow('listAllId is required');
});

test('a click counts more than the response to an earlier request', async () => {
  const service = injector.get('SubscriptionService');
  let respond = (_subscription: null) => {};
  rest.get.mockReturnValueOnce(
    new Promise((resolve) => {
      // The promise runs this at once, so `respond` is set before the service asks.
      respond = resolve;
    }),
  );
  const asked = service.isUserSubscribedToEntry(1, 6);
  rest.post.mockResolvedValue({ id: 2 });
  await service.subscribeMeToEntry(1, 6);
  // The late answer says no, but the click has already stored true for the same entry, and that
  // wins.
  respond(null);
  expect([await asked, await service.isUserSubscribedToEntry(1, 6)]).toEqual([true, true]);
});
