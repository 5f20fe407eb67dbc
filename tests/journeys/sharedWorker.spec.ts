/*
 * These tests check what the tabs of one browser context share through the client's data SDK: one
 * push connection, one session, and changes that are still in progress. The first puts a counting
 * proxy between tabs and server and reads the count after every tab has heard from the server. The
 * second leaves a transaction open in one tab and closes that tab.
 */
import { type AddressInfo, connect, createServer } from 'node:net';
import type { BrowserContext, Page } from '@playwright/test';
import { expect, test } from '../fixtures/journey';
import { makeList } from '../fixtures/lists';
import { openAs, titles } from '../fixtures/screens';
import { ask, disturb, signUp } from '../fixtures/service';

/** Starts a proxy for the server that counts the push connections. */
async function countSockets(url: string) {
  let opened = 0;
  const server = createServer((client) => {
    const service = connect(Number(new URL(url).port), 'localhost');
    // Only the first chunk of each connection is read. That is enough, because a WebSocket
    // handshake is the first request on a connection of its own. The `m` flag lets `^` match at
    // each header line.
    client.once('data', (head) => {
      if (/^upgrade: websocket/im.test(String(head))) opened++;
    });
    client.pipe(service).pipe(client);
    // An `error` event without a listener would end the test process, for instance when a tab
    // closes its connection abruptly.
    for (const socket of [client, service]) socket.on('error', () => socket.destroy());
  });
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
  // `opened` is a function, so callers read the current count and not the one at this moment.
  return { url: `http://localhost:${(server.address() as AddressInfo).port}`, opened: () => opened, close: () => server.close() };
}

/** Opens a tab that records the messages of the data SDK. */
async function openTab(context: BrowserContext, url: string): Promise<Page> {
  const page = await context.newPage();
  await page.goto(url);
  await page.evaluate(() => {
    const heard: string[] = [];
    Object.assign(window, { heard });
    // Recording starts after the page has loaded, so earlier messages are missing from `heard`.
    (window as any).tavrin.onLegacyEvent(([name]: [string]) => heard.push(name));
  });
  return page;
}

const heardIn = (page: Page) => page.evaluate(() => (window as any).heard as string[]);
const tokenIn = (page: Page) => page.evaluate(() => (window as any).tavrin.accessToken().load() as Promise<string | null>);

test('three tabs share one data SDK with one connection, and the user stays signed in while the server is down', async ({
  context,
  service,
}) => {
  const counter = await countSockets(service.url);
  const tabs = [];
  for (let tab = 0; tab < 3; tab++) tabs.push(await openTab(context, counter.url));

  const { token } = await signUp(service);
  // Only the first tab signs in. The other two must report the same token without any step of
  // their own.
  await tabs[0].evaluate((token) => (window as any).tavrin.loginViaToken({ token }), token);
  for (const tab of tabs) {
    expect(await tab.evaluate(() => (window as any).tavrin.isUsingSharedWorker())).toBe(true);
    expect(await tokenIn(tab)).toBe(token);
  }
  // One tab asks for the synchronization, and all three must hear of its result.
  await tabs[1].evaluate(() => (window as any).tavrin.syncAllUserResources());
  for (const tab of tabs) {
    await expect.poll(() => heardIn(tab)).toContain('tavrin-notifications-updated-at');
  }
  // The count comes last, when every tab has proved that it receives messages. A connection per
  // tab would give 3.
  expect(counter.opened()).toBe(1);

  // closing the last tab ends the worker
  for (const tab of tabs) await tab.close();
  // Only the API and `/alive` are refused. The client's own files still arrive, so the new tab can
  // start and must take the token from what the browser has stored.
  await disturb(service, [
    { request: '/api/', kind: 'refuse' },
    { request: '/alive', kind: 'refuse' },
  ]);
  const tab = await openTab(context, counter.url);
  expect(await tokenIn(tab)).toBe(token);
  await disturb(service, []);
  counter.close();
});

test('a step of several changes whose tab is closed halfway is taken back in the other tab', async ({ context, page, service }) => {
  const ada = await signUp(service);
  const list = await makeList(ada, { titles: ['Boiler'] });
  await openAs(page, ada, list.path);
  await expect(titles(page)).toHaveText(['Boiler']);
  // The filter is null, so the list's single entry comes back, and its uuid is taken.
  const [{ uuid }] = await ask(ada, 'POST', `lists/${list.id}/entries/filter`, { filter: null });
  const other = await context.newPage();
  await other.goto(list.path);
  await expect(titles(other)).toHaveText(['Boiler']);
  await other.evaluate(
    ([identifiers, titleKey]) => {
      const { tavrin } = window as any;
      const change = { action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [titleKey]: 'Half' } };
      // The promise of the transaction is not returned, as `evaluate` would then wait forever.
      tavrin.runInTransaction(async ({ transactionId }: { transactionId: string }) => {
        await tavrin.dispatch(change, { transactionId });
        // This promise never settles, which keeps the transaction open after its first change
        // until the tab is closed.
        await new Promise(() => {});
      });
    },
    [{ listId: list.id, uuid }, list.titleKey] as const,
  );
  // The change is already visible in the other tab. Closing before that would prove nothing about
  // taking it back.
  await expect(titles(page)).toHaveText(['Half']);
  await other.close();
  await expect(titles(page)).toHaveText(['Boiler']);
  // The change must also be gone from the queue, and not wait there to be sent.
  await expect.poll(() => page.evaluate(() => (window as any).tavrin.isQueueEmpty())).toBe(true);
});
