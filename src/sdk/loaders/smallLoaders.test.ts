/*
 * Runs the SDK on a stubbed `fetch` and checks loaders that pick one value or a small collection
 * out of its state. An identifier without a match has to reject with code `C2`, not resolve with
 * undefined.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { startSdk } from '../testing';

afterEach(() => {
  vi.restoreAllMocks();
});

test('the small loaders return values of the state, or reject with "not found"', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const sdk = startSdk({ fetch: async () => Response.json([{ id: 1 }]) });
  const notFound = { code: 'C2' };
  // the number of notifications does not wait for the initial load
  expect(await sdk.load('MINIMAL_NEW_NOTIFICATIONS')).toEqual([]);
  expect(await sdk.load('ACCESS_TOKEN')).toBeFalsy();

  await sdk.components.inMemoryDb.update('GROUPS', {}, [{ id: 1, name: 'Crew' }]);
  expect(await sdk.load('GROUP', { id: 1 })).toEqual({ id: 1, name: 'Crew' });
  await expect(sdk.load('GROUP', { id: 2 })).rejects.toMatchObject(notFound);

  const view = { uuid: 'v', workspaceId: 7 };
  // Replaces only `load` of the collection, so the single view has to be picked from its result:
  // `v` is found in `[view]`, `other` is not and rejects.
  Object.assign(sdk.components.loaders.WORKSPACE_VIEWS, {
    load: async ({ workspaceId }: { workspaceId: number }) => (workspaceId === 7 ? [view] : []),
  });
  expect(await sdk.load('WORKSPACE_VIEW', { workspaceId: 7, uuid: 'v' })).toEqual(view);
  await expect(sdk.load('WORKSPACE_VIEW', { workspaceId: 7, uuid: 'other' })).rejects.toMatchObject(notFound);
  await expect(sdk.load('WORKSPACES')).rejects.toEqual({ message: 'This function does not exist: load' });
  sdk.close();
});
