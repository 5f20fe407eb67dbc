/** The messages between the page and the data SDK. */
import type { AppType } from '../../shared/records';
import type { NewAction } from './actions';
import type { Identifiers } from './common';
import type { SdkEvent } from './events';

/** The settings of the build, the same record on the page and in the SDK. */
export interface BuildConstants {
  version: string;
  environment: 'production' | 'staging' | 'development';
  /** Origin of the server. */
  serverUrl: string;
  workerScript: string;
  isMobileApp: boolean;
  pretendToBeOffline: boolean;
  appType: AppType;
}

/** Whatever messages are exchanged through: a message port, the worker's own scope, or the page's window. */
export interface SdkPort {
  postMessage(message: unknown): void;
  addEventListener(type: 'message', listener: (event: MessageEvent) => void): void;
  start?(): void;
  /** Replace the port's own ways where they are present. */
  tavrinPostMessage?(message: SdkMessage): void;
  tavrinOnPostMessage?(listener: (event: { data: unknown }) => void): void;
}

/** The fields of an error that survive the transfer to the page. */
export interface SerializedError {
  name?: string;
  stack?: string;
  message?: string;
  code?: string;
  description?: string;
}

interface Envelope {
  sentByTavrinSDK?: true;
}
type MessageId = string | number;

export interface DispatchRequest extends Envelope {
  type: 'dispatchRequest';
  messageId: MessageId;
  params: NewAction;
}
export interface LoadRequest extends Envelope {
  type: 'loadRequest';
  messageId: MessageId;
  resource: string;
  function: string;
  identifiers?: Identifiers;
  params?: unknown;
}
/**
 * Commands take one value. Bare: the language, the time zone, room names, the webhook ids, resource tags. Records:
 * everything else, also where it holds a single `uuid`, `listId` or `workspaceId`.
 */
export interface CommandRequest extends Envelope {
  type: 'commandRequest';
  messageId: MessageId;
  function: string;
  params?: unknown;
}
export interface BroadcastRequest extends Envelope {
  type: 'broadcastRequest';
  messageId: MessageId;
  resource: 'WORKSPACE' | 'LIST' | 'LIST_ENTRY';
  identifiers: Identifiers;
  message: object;
}
export interface SdkResponse extends Envelope {
  type: 'dispatchResponse' | 'loadResponse' | 'commandResponse' | 'broadcastResponse';
  messageId: MessageId;
  result?: unknown;
  error?: SerializedError;
}
export interface EventMessage extends Envelope {
  type: 'event';
  event: SdkEvent;
}
export interface DisconnectMessage extends Envelope {
  type: 'disconnect';
}
/** The user types, presses or scrolls. */
export interface UserActivityMessage extends Envelope {
  type: 'userActivity';
}
export type SdkMessage =
  DispatchRequest | LoadRequest | CommandRequest | BroadcastRequest | SdkResponse | EventMessage | DisconnectMessage | UserActivityMessage;
