/*
 * Tests the caching of the service worker without a browser, by running its script in a separate
 * context with simulated caches and network. Each start creates new caches, a new log of requests
 * and new listeners, so tests share no state. A test sends lifecycle events with `tell` and
 * requests with `load`, and compares the returned strings, which name the path and who answered.
 */
import { readFileSync } from 'node:fs';
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { routes } from '../service/service';

const files = ['/', '/assets/index-a1.js', '/localization/locale-en.json'];

/** Runs the service worker as the build creates it. `kept` contains the existing caches, with the paths in each. */
async function start(kept: Record<string, string[]> = {}) {
  const caches = new Map(Object.entries(kept).map(([name, paths]) => [name, new Set(paths)]));
  const asked: string[] = [];
  const listeners: Record<string, (event: any) => void> = {};
  const pathOf = (request: any) => (typeof request === 'string' ? request : new URL(request.url).pathname);
  const matchIn = (name: string, request: any) => (caches.get(name)!.has(pathOf(request)) ? `${pathOf(request)} of ${name}` : undefined);
  // The worker's build line is replaced with known values. Version 2 is why the tests expect the
  // cache name tavrin-client-2.
  const code = readFileSync('public/service-worker.js', 'utf8').replace(
    /^const build = .*$/m,
    `const build = ${JSON.stringify({ version: '2', files })};`,
  );
  runInNewContext(code, {
    URL,
    Request: class {
      url: string;
      constructor(path: string) {
        this.url = `https://tavrin.test${path}`;
      }
    },
    self: {
      location: { origin: 'https://tavrin.test' },
      skipWaiting() {},
      addEventListener: (name: string, listener: () => void) => {
        listeners[name] = listener;
      },
    },
    caches: {
      keys: async () => [...caches.keys()],
      delete: async (name: string) => caches.delete(name),
      // Searches the caches in the order of their creation, so an older cache answers first if
      // several contain the path.
      match: async (request: any) => [...caches.keys()].map((name) => matchIn(name, request)).find(Boolean),
      async open(name: string) {
        if (!caches.has(name)) caches.set(name, new Set());
        return {
          add: async (request: any) => caches.get(name)!.add(pathOf(request)),
          match: async (request: any) => matchIn(name, request),
        };
      },
    },
    async fetch(request: any) {
      asked.push(pathOf(request));
      return `${pathOf(request)} of the server`;
    },
  });
  const tell = async (name: string) => {
    let ended: unknown;
    // Listeners return before their work is done. Keeping the promise given to waitUntil lets a
    // test wait until the caches have changed.
    listeners[name]({ waitUntil: (work: unknown) => (ended = work) });
    await ended;
  };
  /** Returns undefined if the service worker does not handle the request. */
  const load = async (path: string, mode = 'navigate') => {
    let response: unknown;
    const request = { method: 'GET', mode, url: `https://tavrin.test${path}` };
    // The response is read as soon as the listener returns, so the worker has to call respondWith
    // synchronously, as in a browser.
    listeners.fetch({ request, respondWith: (given: unknown) => (response = given) });
    return response;
  };
  return { asked, caches, load, tell };
}

test('once the files are cached, the client opens without a request to the server', async () => {
  const { asked, load, tell } = await start();
  expect(await load('/c/abc')).toBe('/c/abc of the server');
  await tell('install');
  // Empty the same array that the simulated fetch writes to, because the first load has already
  // added a request.
  asked.length = 0;
  expect(await load('/c/abc?view=1')).toBe('/ of tavrin-client-2');
  expect(await load('/localization/locale-en.json', 'cors')).toBe('/localization/locale-en.json of tavrin-client-2');
  expect(asked).toEqual([]);
  // pages that can be embedded in frames, and files that are not cached
  expect(await load('/msteams/tab')).toBe('/msteams/tab of the server');
  expect(await load('/embed.html')).toBe('/embed.html of the server');
});

test('after an update the new page is loaded, and open tabs still find their old files', async () => {
  const { caches, load, tell } = await start({
    'tavrin-client-0': ['/'],
    'tavrin-client-1': ['/', '/assets/list-b1.js', '/localization/locale-en.json'],
  });
  await tell('install');
  await tell('activate');
  // The cache of the directly preceding version stays for open tabs, and the one before it is
  // deleted.
  expect([...caches.keys()]).toEqual(['tavrin-client-1', 'tavrin-client-2']);
  expect(await load('/')).toBe('/ of tavrin-client-2');
  expect(await load('/assets/list-b1.js', 'cors')).toBe('/assets/list-b1.js of tavrin-client-1');
  // Both caches contain this path, so the answer shows that the current version takes precedence
  // over the older cache.
  expect(await load('/localization/locale-en.json', 'cors')).toBe('/localization/locale-en.json of tavrin-client-2');
});

test('pages of the server itself are never replaced by the client', async () => {
  const { load, tell } = await start();
  await tell('install');
  const pages = routes.filter(({ method }) => method === 'GET').map(({ path }) => path);
  // Without a known page in the list, an empty list would let the loop below pass without checking
  // anything.
  expect(pages).toContain('/mails');
  // The path is part of the compared value, so that a failure shows which page was intercepted.
  for (const path of pages) expect([path, await load(path)]).toEqual([path, undefined]);
});
