/*
 * Builds and serves the app, and hands a benchmark a browser page that is connected to the SDK's
 * worker. Each request gets a number and waits in a map until the worker answers with that number,
 * while events go to an optional listener. The service and the browser belong to the function that
 * runs the benchmark, so the page is usable only until the given callback settles.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { chromium, type Page } from '@playwright/test';
import { findChromium } from '../../scripts/chromium.mjs';
import type { SeenEvent } from '../../src/sdk/testing';
import { signUp, startBuiltService, type TestUser } from '../../tests/fixtures/service';

/** The page's connection to the worker, stored as `window.sdk`. */
export interface SdkConnection {
  request(message: object): Promise<unknown>;
  command(name: string, params?: unknown): Promise<unknown>;
  load(resource: string, name: string, identifiers: object, params?: object): Promise<unknown>;
  /**
   * Looked up at each event, so it can be set at any time after connecting.
   */
  onEvent?: (event: SeenEvent) => void;
  worker: Worker;
}
export type WithSdk = { sdk: SdkConnection };

/** Runs in the browser. Stops an SDK that is already running, as when the app is reopened. */
function connect(script: string) {
  // Playwright sends this function to the page as text, so it can use nothing from this module
  // except its argument.
  const scope = window as unknown as Partial<WithSdk>;
  scope.sdk?.worker.terminate();
  const worker = new Worker(script, { type: 'module' });
  const waiting = new Map<number, (response: { error?: unknown; result?: unknown }) => void>();
  const request = (message: object) =>
    new Promise((resolve, reject) => {
      // Answered entries stay in the map, so its size gives the numbers 1, 2, 3 and so on.
      // Removing them would make numbers repeat.
      const messageId = waiting.size + 1;
      waiting.set(messageId, ({ error, result }) => (error ? reject(new Error(JSON.stringify(error))) : resolve(result)));
      worker.postMessage({ ...message, messageId, sentByTavrinSDK: true });
    });
  const sdk: SdkConnection = {
    worker,
    request,
    command: (name, params) => request({ type: 'commandRequest', function: name, params }),
    load: (resource, name, identifiers, params) => request({ type: 'loadRequest', resource, function: name, identifiers, params }),
  };
  worker.onmessage = ({ data }) => (data.type === 'event' ? sdk.onEvent?.(data.event) : waiting.get(data.messageId)?.(data));
  scope.sdk = sdk;
}

export interface BuiltSdk {
  page: Page;
  user: TestUser;
  restart(): Promise<void>;
  /** Resolves when the list has been downloaded for the first time. */
  keepOffline(listId: number): Promise<void>;
}

/** Starts the built SDK in a worker with the browser's IndexedDB, signed in to the built server, in a page without content. */
export async function withBuiltSdk<Result>(measure: (sdk: BuiltSdk) => Promise<Result>): Promise<Result> {
  execFileSync(process.execPath, ['scripts/build.mjs'], { env: { ...process.env, NODE_ENV: '' }, stdio: 'inherit' });
  const script = `/assets/${readdirSync('dist/client/assets').find((name) => /^worker-.*\.js$/.test(name))}`;
  const service = await startBuiltService();
  const browser = await chromium.launch({ executablePath: findChromium() });
  try {
    const user = await signUp(service);
    const page = await browser.newPage();
    // An address of the service gives the page its origin, which the worker script and IndexedDB
    // depend on, without starting the app.
    await page.goto(`${service.url}/api/v1/elementcategories`);
    // Reads `window.sdk` at each call, and so reaches the new worker after a restart.
    const command = (name: string, params?: unknown) =>
      page.evaluate(([inner, values]) => (window as unknown as WithSdk).sdk.command(inner, values), [name, params] as const);
    const restart = () => page.evaluate(connect, script);
    await restart();
    // Needs the connection made just before. Later restarts do not repeat it.
    await command('loginViaToken', { token: user.token });

    async function keepOffline(listId: number) {
      await command('syncAllUserResources');
      await command('createListSynchronization', { listId });
      while (!(await command('isListAvailableOffline', { listId }))) await page.waitForTimeout(50);
    }
    // Without `await`, the browser would be closed while the benchmark is still running.
    return await measure({ page, user, restart, keepOffline });
  } finally {
    await browser.close();
    await service.close();
  }
}
