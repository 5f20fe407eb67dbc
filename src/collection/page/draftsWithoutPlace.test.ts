/*
 * Checks that overlapping calls of checkDrafts share one search, which waits for the queue of
 * unsent changes to become empty.
 */
import { expect, test, vi } from 'vitest';
import type { Injector } from '../../framework/injectables';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { newEntryPlace } from '../../shared/utils/texts/textPlace';
import { checkDrafts } from './draftsWithoutPlace';

test('looks for the places of drafts once after all changes are sent, however many lists were opened meanwhile', async () => {
  const { onChange, triggerChange } = ChangeCallbackMixin<object[]>();
  const getList = vi.fn(async () => ({}));
  // The user is online with one unsent change and one draft, so the search has a reason to wait.
  const services: Record<string, unknown> = {
    AuthenticationService: { getCurrentUserId: () => 1 },
    ListModelService: { getList },
    TavrinStore: { isOnline: () => true, getQueue: () => [{}], onQueueChange: vi.fn(onChange) },
    TextDrafts: { getKeys: () => [newEntryPlace(7)] },
  };
  const injector = { get: (name: string) => services[name] } as Injector;
  // The calls are not awaited, so all three are pending when the queue empties.
  for (let opened = 0; opened < 3; opened++) void checkDrafts(injector);
  await vi.waitFor(() => expect((services.TavrinStore as any).onQueueChange).toHaveBeenCalled());
  triggerChange([]);
  await vi.waitFor(() => expect(getList).toHaveBeenCalled());
  expect(getList).toHaveBeenCalledTimes(1);
});
