/** The messages between the page and the data SDK. */
import type { AppType, DescriptionValues } from '../../shared/records';
import type { NewAction } from './actions';
import type { Identifiers } from './common';
import type { SdkEvent } from './events';

/** The build settings, which are the same in the page and in the SDK. */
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

/** The sender and receiver of messages: a message port, the worker's own scope, or the page's window. */
export interface SdkPort {
  postMessage(message: unknown): void;
  addEventListener(type: 'message', listener: (event: MessageEvent) => void): void;
  start?(): void;
  /** Replace the port's own methods if they exist. */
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
  descriptionId?: string;
  descriptionValues?: DescriptionValues;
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
 * Commands take a single value. This is a primitive value or an array for the language, the time zone, room names, webhook ids and
 * resource tags, and an object for all others, even if it only contains a `uuid`, `listId` or `workspaceId`.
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
/** Sent while the user types, clicks or scrolls. */
export interface UserActivityMessage extends Envelope {
  type: 'userActivity';
}
export type SdkMessage =
  DispatchRequest | LoadRequest | CommandRequest | BroadcastRequest | SdkResponse | EventMessage | DisconnectMessage | UserActivityMessage;
