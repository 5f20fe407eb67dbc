/*
 * Checks which requests the list, workspace and import services send, and how they pass on
 * responses and errors. The services are real and share one injector, while `TavrinRest` and
 * `TavrinStore` are mocks. The tests therefore look at the arguments the mocks received.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { testInjector } from '../framework/testing';
import type { List } from '../shared/records';
import './listModelService';
import './workspaceModelService';
import './lists/wunderlistService.dialogs';

const rest = { get: vi.fn(), post: vi.fn(), put: vi.fn(), delete: vi.fn() };
const syncWorkspacesWithLists = vi.fn();
const injector = testInjector({
  modules: ['kelbro.models', 'tavrin.import'],
  provide: { TavrinRest: rest, TavrinStore: { syncWorkspacesWithLists } },
});
const lists = injector.get('ListModelService');
const workspaces = injector.get('WorkspaceModelService');
beforeEach(() => {
  vi.clearAllMocks();
  // Set again before each test. The object has the shape from which `exportListSimple` takes its
  // text.
  for (const request of Object.values(rest)) request.mockResolvedValue({ plain: 'a text' });
});

test('updating a list sends only changeable properties, and escapes the id in the URL', () => {
  // Neither `id` nor `visibility` may reach the body. The slash in the id becomes `%2F`, so that
  // the id remains a single segment of the path.
  lists.updateList('../users', { id: 5, name: 'New', visibility: 1 } as Partial<List>);
  expect(rest.put).toHaveBeenCalledWith('lists/..%2Fusers', { name: 'New' });
});

test('exports add default parameters, and reject invalid ones before sending a request', async () => {
  await lists.exportList({ listId: 1, exportFormat: 'pdf', dateFormat: 'L', orderBy: [{ elementId: 2 }] });
  // The list id belongs in the address and not in the query, and `orderBy` is sent as JSON text.
  const [address, query, options] = rest.get.mock.calls[0];
  expect([address, options]).toEqual(['lists/1/export', { responseType: 'arraybuffer' }]);
  expect(query).toMatchObject({ delimiter: ',', includeRichText: true, includeDeprecatedEntries: false, orderBy: '[{"elementId":2}]' });
  expect(query).not.toHaveProperty('listId');

  expect(await lists.exportListSimple({ listAllId: 1, exportFormat: 'plain' })).toBe('a text');
  // The error is thrown by the call itself, not through a rejected promise, so the call is wrapped
  // in a function.
  expect(() => lists.exportList({ listId: 1 } as any)).toThrow('exportFormat is required');
  // `includeFiles` has no rule in `exportWorkspace`, and still has to arrive in the query beside
  // the defaults.
  await workspaces.exportWorkspace({ workspaceId: 3, exportFormat: 'json', includeFiles: true });
  expect(rest.get).toHaveBeenLastCalledWith('workspaces/3/export', {
    exportFormat: 'json',
    includeComments: true,
    includeDeprecatedEntries: false,
    includeFiles: true,
  });
});

test('an import adds its lists to the data store; a failure contains the reason', async () => {
  const wunderlist = injector.get('WunderlistService');
  await wunderlist.importLists({ workspaceAllId: 'abc', wunderlistData: [] });
  expect(syncWorkspacesWithLists).toHaveBeenCalledOnce();
  // Rejects one request only. The import has to reject with the inner `error` object, not with the
  // whole response.
  rest.post.mockRejectedValueOnce({ data: { error: { code: 'C5' } } });
  await expect(wunderlist.importFolders({ wunderlistData: [] })).rejects.toEqual({ code: 'C5' });
});
