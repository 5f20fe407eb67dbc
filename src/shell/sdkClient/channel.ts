import { isPlainObject } from 'lodash-es';
import type { SdkEvent, SdkMessage, SdkResponse } from '../../sdk/types';
import type { RunningSdk } from './threads';

/** A request without its id. */
export type Request = { type: 'loadRequest' | 'commandRequest' | 'dispatchRequest' | 'broadcastRequest' } & Record<string, unknown>;

export interface Channel {
  postMessageAndAwaitResponse(options: {
    message: Request;
    expectedResponseType: SdkResponse['type'];
    /** Timeout in milliseconds. Without it, the request waits indefinitely. */
    timeout?: number;
  }): angular.IPromise<never>;
  /** Sends a request and resolves with its response. */
  ask(message: Request): angular.IPromise<never>;
  /** Notifies the SDK that the user is active, so that it postpones background work. */
  reportUserActivity(): void;
  disconnect(): void;
}

const patience = 30000;
const responseTypes = new Set(['loadResponse', 'commandResponse', 'dispatchResponse', 'broadcastResponse']);
const isResponse = (message: SdkMessage): message is SdkResponse => responseTypes.has(message.type);
/** Names of fields that must not be logged or stored unencrypted. */
export const secretNames = /password|token/i;

/** Returns a copy for the console, without passwords and tokens at any depth. */
export function withoutSecrets(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutSecrets);
  if (!isPlainObject(value)) return value;
  return Object.fromEntries(
    Object.entries(value as object)
      .filter(([key]) => !secretNames.test(key))
      .map(([key, inner]) => [key, withoutSecrets(inner)]),
  );
}

interface Options {
  sdk: RunningSdk;
  $q: angular.IQService;
  onEvent: (event: SdkEvent) => void;
  translateError: (error: unknown) => unknown;
}

/** Exchanges messages with the data SDK. */
export function makeChannel({ sdk, $q, onEvent, translateError }: Options): Channel {
  const { port, isInMainThread } = sdk;
  const pendingResponses = new Map<string, (response: SdkResponse) => void>();
  let lastMessageId = 0;
  // messages that are sent when the SDK is ready; null if it already is
  let waiting: SdkMessage[] | null = sdk.whenReady ? [] : null;

  sdk.whenReady?.then(
    () => {
      const messages = waiting ?? [];
      waiting = null;
      for (const message of messages) post(message);
    },
    // the loader has reported the error, and requests log that they are still waiting
    () => {},
  );

  function post(message: SdkMessage) {
    if (port.tavrinPostMessage) port.tavrinPostMessage(message);
    else if (isInMainThread) (port as Window).postMessage(message, '*');
    else port.postMessage(message);
  }

  function send(message: SdkMessage) {
    const marked = { ...message, sentByTavrinSDK: true } as SdkMessage;
    if (waiting) waiting.push(marked);
    else post(marked);
  }

  function receive(data: unknown) {
    const message = data as SdkMessage;
    if (!isPlainObject(data) || message.sentByTavrinSDK !== true) return;
    if (message.type === 'event') {
      onEvent(message.event);
    } else if (isResponse(message)) {
      const key = `${message.type} ${message.messageId}`;
      const settle = pendingResponses.get(key);
      if (!settle) {
        console.warn('No listener for response found');
        return;
      }
      settle(message);
      pendingResponses.delete(key);
    }
  }

  if (port.tavrinOnPostMessage) {
    port.tavrinOnPostMessage((event) => receive(event.data));
  } else {
    port.addEventListener('message', (event) => {
      // the window also receives messages from frames and other windows
      if (!isInMainThread || event.source === window) receive(event.data);
    });
  }

  const channel: Channel = {
    postMessageAndAwaitResponse: ({ message, expectedResponseType, timeout }) =>
      $q((resolve, reject) => {
        const messageId = String(++lastMessageId);
        const key = `${expectedResponseType} ${messageId}`;

        const giveUp = () => {
          pendingResponses.delete(key);
          console.error('postMessageAndAwaitResponse timeout', withoutSecrets(message), timeout);
          reject(new Error('postMessageAndAwaitResponse timeout'));
        };
        const warn = () => console.error('postMessageAndAwaitResponse: Got no response for more than 30s.', withoutSecrets(message));
        const timer = Number.isFinite(timeout) ? setTimeout(giveUp, timeout) : setTimeout(warn, patience);

        pendingResponses.set(key, (response) => {
          clearTimeout(timer);
          if (response.error) reject(translateError(response.error));
          else resolve(response.result as never);
        });
        send({ ...message, messageId } as SdkMessage);
      }),

    ask: (message) =>
      channel.postMessageAndAwaitResponse({
        message,
        expectedResponseType: message.type.replace('Request', 'Response') as SdkResponse['type'],
      }),

    reportUserActivity: () => send({ type: 'userActivity' }),
    disconnect: () => send({ type: 'disconnect' }),
  };
  return channel;
}
