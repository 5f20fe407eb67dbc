/*
 * Checks how a running SDK copes with a server that was replaced by an older backup of its data.
 * Each test starts a service, makes a copy of its data folder, changes data that the copy lacks,
 * and then starts a service from the copy while the SDK stays open. The fetch given to the SDK
 * simulates a lost connection and redirects requests to the service of the moment. The first test
 * counts the events that report dropped data, the second follows an unsent change whose list no
 * longer exists.
 */
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { engine } from '../../../service/db/dataFolder';
import { ask, makeList } from '../../../service/testing';
import { request, signUp, startService } from '../../../tests/fixtures/service';
import { makeStore, startSdk } from '../testing';

const until = (check: () => unknown) => vi.waitFor(check, { timeout: 20_000, interval: 10 });

test('a device drops what a restored server no longer has, and keeps its unsent changes', async () => {
  for (const method of ['info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  // The folder has to outlive close(), because later services start from it again. The test
  // removes the folders itself at the end.
  let service = await startService({ keep: true });
  const { folder, url } = service;
  const user = await signUp(service);
  const list = await makeList(user);
  const kept = await list.add('Kept');

  let isOnline = true;
  const sdk = startSdk({
    store: makeStore(),
    url,
    async fetch(href, options) {
      // The standard fetch also rejects with a TypeError if the network fails, so the SDK sees an
      // ordinary lost connection.
      if (!isOnline) throw new TypeError('Failed to fetch');
      // The SDK knows only the first url. service is read at the time of each request, so requests
      // follow every restart.
      return fetch(String(href).replace(url, service.url), options);
    },
  });
  const { inMemoryDb, resourceHandlers, optimisticState, connectionChecker } = sdk.components;
  const of = { listId: list.id };
  const synchronize = async () => {
    // A list that is requested before the SDK notices the connection waits for the background synchronization, which the pages start.
    connectionChecker.checkConnection();
    await until(() => expect(connectionChecker.isOnline()).toBe(true));
    await sdk.command('syncAllUserResources');
    await sdk.command('createListSynchronization', of);
    await until(() => expect(inMemoryDb.getListSynchronization(of)?.wasSynchronizedAtLeastOnce).toBe(true));
    // Without this wait, the titles could be read while entries are still arriving or changes are
    // still being sent.
    await until(async () => expect(await sdk.command('getSyncStatus')).toMatchObject({ inProgress: false, todo: [] }));
    await inMemoryDb.ensureListStateIsLoaded(of);
  };
  const titles = () => {
    const entries = resourceHandlers.LIST_ENTRIES.get(optimisticState.getData(), of) as Record<string, any>;
    // list.title is the key of the title field within an entry, not the text of a title.
    return Object.values(entries).map((entry) => entry[list.title]);
  };
  const restart = async (from: string) => {
    // The former service is closed first, because the new one may use the same folder.
    await service.close();
    service = await startService({ folder: from, keep: true });
  };
  const dropped = () => sdk.events.filter(({ args }) => args?.[0] === 'tavrin-offline-data-dropped').length;

  await sdk.command('loginViaToken', { token: user.token });
  await synchronize();

  // the server goes on running while the backup is made
  const backup = mkdtempSync(join(tmpdir(), 'tavrin-'));
  const connection = new (engine().DatabaseSync)(join(folder, 'tavrin.db'));
  // VACUUM INTO writes a consistent copy of a database that is in use. It needs a target that does
  // not exist yet, which the new temporary folder ensures.
  connection.prepare('VACUUM INTO ?').run(join(backup, 'tavrin.db'));
  connection.close();
  cpSync(join(folder, 'key'), join(backup, 'key'));
  // From here on the server is ahead of the backup by one edit and one new entry. After the
  // restore the edit has to be undone on the device and the new entry has to disappear.
  await ask(user, 'PUT', `${list.path}/entries/${kept.uuid}`, { [list.title]: 'Changed after the backup' });
  await list.add('Added after the backup');
  await synchronize();

  await restart(folder);
  await synchronize();
  expect(titles().sort()).toEqual(['Added after the backup', 'Changed after the backup']);
  // A restart with the same data is no restore, so nothing may be dropped.
  expect(dropped()).toBe(0);

  isOnline = false;
  const identifiers = { ...of, uuid: crypto.randomUUID() };
  // This entry exists only on the device when the backup takes over. It has to survive the drop
  // and be sent to the restored server.
  await sdk.dispatch({ action: 'CREATE_LIST_ENTRY', identifiers, payload: { [list.title]: 'Unsent' } });
  await restart(backup);
  isOnline = true;
  // several tabs and the reconnected socket do this at the same time
  await Promise.all([1, 2, 3].map(() => sdk.command('syncAllUserResources')));
  await synchronize();
  // Three simultaneous synchronizations and the one after them still have to lead to a single
  // drop.
  expect(dropped()).toBe(1);
  await until(() => expect(titles().sort()).toEqual(['Kept', 'Unsent']));

  await synchronize();
  // The restored server is now the known one, so another round drops nothing.
  expect(dropped()).toBe(1);

  // a backup of a stopped server does not know the next run, so it is recognized even if newer changes have arrived before the check
  await service.close();
  const earlier = mkdtempSync(join(tmpdir(), 'tavrin-'));
  // The copy is made between two runs, so it lacks any trace of the run that starts in the next
  // line.
  cpSync(backup, earlier, { recursive: true });
  service = await startService({ folder: backup, keep: true });
  await synchronize();
  expect(dropped()).toBe(1);
  await restart(earlier);
  await synchronize();
  // The device has synchronized with the later run in the meantime, so going back to the earlier
  // copy counts as a second restore.
  expect(dropped()).toBe(2);

  sdk.close();
  await service.close();
  for (const path of [folder, backup, earlier]) rmSync(path, { recursive: true });
});

test('an unsent change is not made in a list that got the number of a lost one', async () => {
  for (const method of ['info', 'debug', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  let service = await startService({ keep: true });
  const { folder, url } = service;
  const user = await signUp(service);
  // The account and the workspace have to exist before the copy is made, because both are used
  // again with the restored service.
  const workspaceId = (await ask(user, 'POST', 'workspaces', { name: 'Work' })).id;
  await service.close();
  const backup = mkdtempSync(join(tmpdir(), 'tavrin-'));
  cpSync(folder, backup, { recursive: true });
  service = await startService({ folder, keep: true });

  let isOnline = true;
  const sdk = startSdk({
    store: makeStore(),
    url,
    async fetch(href, options) {
      if (!isOnline) throw new TypeError('Failed to fetch');
      return fetch(String(href).replace(url, service.url), options);
    },
  });
  // These requests bypass the fetch of the SDK, so they work while isOnline is false and go to the
  // service that is running now.
  const onNew = (method: string, path: string, body?: unknown) =>
    request(service.url, method, `/api/v1/${path}`, body, { authorization: `Bearer ${user.token}` }).then((response) => response.body);
  await sdk.command('loginViaToken', { token: user.token });
  const lost = await onNew('POST', `workspaces/${workspaceId}/lists`, { name: 'Lost' });
  await sdk.command('syncAllUserResources');
  await sdk.command('createListSynchronization', { listId: lost.id });
  await until(async () => expect(await sdk.command('getSyncStatus')).toMatchObject({ inProgress: false, todo: [] }));
  const [title] = await onNew('GET', `lists/${lost.id}/elements`);

  isOnline = false;
  const identifiers = { listId: lost.id, uuid: crypto.randomUUID() };
  await sdk.dispatch({ action: 'CREATE_LIST_ENTRY', identifiers, payload: { [`${title.uuid}_text`]: 'Unsent' } });
  await service.close();
  service = await startService({ folder: backup, keep: true });
  const other = await onNew('POST', `workspaces/${workspaceId}/lists`, { name: 'Other' });
  // The rest of the test depends on this. The backup knows nothing of the lost list, so the next
  // list gets the same number, and only a comparison of more than the id can tell them apart.
  expect(other.id).toBe(lost.id);
  isOnline = true;
  await sdk.command('syncAllUserResources');
  // Takes the latest event that carries a queue, and in it the first action that failed.
  const findFailed = () => sdk.events.findLast(({ queue }) => queue)?.queue?.find(({ error }: any) => error);
  await until(() => expect(findFailed()).toBeDefined());
  // the page offers the text
  const details = await sdk.command('getActionErrorDetails', { uuid: findFailed()!.uuid });
  expect(details).toMatchObject({ code: 'C2', typedText: 'Unsent' });
  // The refused entry must not have ended up in the other list.
  expect(await onNew('POST', `lists/${other.id}/entries/filter`, {})).toEqual([]);
  sdk.close();
  await service.close();
  for (const path of [folder, backup]) rmSync(path, { recursive: true });
});
