import type { KeyValueStorage } from '../../../binding/contracts';
import { settle as takeTurns, testInjector } from '../../../framework/testing';
import type { BuildConstants } from '../../../sdk/types';
import { buildConstants } from '../../../shared/buildConstants';
import { makeSDK } from '../makeSdk';

type Respond = (request: any) => unknown;

/** Waits for promises and digests, which need a few turns of the event loop. */
export const settle = () => takeTurns(10);

/** A fake data SDK for tests. It uses the real protocol and returns the responses that the test sets. */
export function makeSdkDouble() {
  const requests: any[] = [];
  const held: (() => void)[] = [];
  let isHolding = false;
  let onMessage: (event: { data: unknown }) => void = () => {};
  const answers = new Map<string, Respond>();

  const port = {
    tavrinOnPostMessage(listener: typeof onMessage) {
      onMessage = listener;
    },
    tavrinPostMessage(message: any) {
      requests.push(message);
      if (!message.messageId) return;
      const respond = async () => {
        const response = { sentByTavrinSDK: true, type: message.type.replace('Request', 'Response'), messageId: message.messageId };
        try {
          const result = await (answers.get(message.function ?? message.params?.action) ?? (() => null))(message);
          onMessage({ data: { ...response, result } });
        } catch (error) {
          onMessage({ data: { ...response, error } });
        }
      };
      if (isHolding) held.push(respond);
      else void respond();
    },
    start() {},
  };

  return {
    port,
    /** All requests of the page, oldest first. */
    requests,
    sent: (name: string) => requests.filter((request) => request.function === name || request.params?.action === name),
    respondTo(name: string, answer: Respond) {
      answers.set(name, answer);
    },
    /** Holds back all responses until the returned function is called. */
    hold() {
      isHolding = true;
      return () => {
        isHolding = false;
        for (const respond of held.splice(0)) respond();
      };
    },
    emit: (event: { name: string } & Record<string, any>) => onMessage({ data: { sentByTavrinSDK: true, type: 'event', event } }),
    /** Replaces the browser's worker. */
    Worker: class {
      constructor() {
        // biome-ignore lint/correctness/noConstructorReturn: the port is the worker
        return port as any;
      }
    } as unknown as typeof Worker,
  };
}

/** Creates a client that uses this SDK. */
export function makeClient(
  globals: Partial<BuildConstants> = {},
  storage: KeyValueStorage = { getItem: () => null, setItem() {}, removeItem() {}, getKeys: () => [] },
  getUserId: () => number | null = () => 1,
) {
  const sdk = makeSdkDouble();
  const $q = testInjector({ modules: ['kelbro.utils'] }).get('$q');
  const store = makeSDK({
    $q,
    globals: { ...buildConstants, environment: 'production', workerScript: 'sdk.js', ...globals },
    surroundings: { isInsideElectron: true, isInternetExplorer: false, isOnIos: false, isInsideAnIframe: false },
    isInLegacyBrowser: false,
    storage,
    getUserId,
    loadIntoPage: () => Promise.reject(new Error('not in this test')),
    filterListEntries: ({ listEntries }) => [...listEntries],
    browser: { Worker: sdk.Worker } as typeof globalThis,
  });
  return { sdk, store, $q };
}
