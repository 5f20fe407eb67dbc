/** REST, WebSocket and connection checks. */
import type { Unsubscribe } from './common';

export interface FetchOptions {
  method?: string;
  body?: unknown;
  headers?: Record<string, string | undefined>;
  query?: Record<string, unknown>;
  /** The values on which a change was based, so that the server can keep what others have changed. */
  formerValues?: Record<string, unknown>;
  [option: string]: unknown;
}

/** The REST client. Rejects with the error record from the server's response, or with the browser's error. */
export interface TavrinFetch {
  <Result = unknown>(url: string, options?: FetchOptions): Promise<Result>;
  <Result = unknown>(options: FetchOptions & { url: string }): Promise<Result>;
  get<Result = unknown>(url: string, options?: FetchOptions): Promise<Result>;
  post<Result = unknown>(url: string, data?: unknown, options?: FetchOptions): Promise<Result>;
  put<Result = unknown>(url: string, data?: unknown, options?: FetchOptions): Promise<Result>;
  delete<Result = unknown>(url: string, data?: unknown, options?: FetchOptions): Promise<Result>;
  /** Fills `:name` segments; every value is encoded as one segment. */
  buildUrl(template: string, values?: object): string;
}

export interface UrlUtils {
  getAbsolutePath(path: string): string;
  stringifyQueryParams(query: Record<string, unknown>): string;
}

export interface ConnectionReport {
  onLine: boolean;
  /** The HTTP status of the health check. 408 means a timeout, and -1 no connection. */
  status: number;
}

export interface ConnectionChecker {
  isOnline(): boolean;
  /** Called after every check, even if nothing has changed. */
  onConnectionChanged(observer: (report: ConnectionReport) => void): Unsubscribe;
  /** Checks immediately, and repeats the check soon if there is no response. */
  checkConnection(): void;
}

export interface SocketMessage {
  messagetype: 'push' | 'sync' | 'broadcast' | 'error' | 'rooms';
  modelName?: string;
  action?: string;
  data?: unknown;
  [field: string]: unknown;
}

export interface SocketService {
  on(type: string, observer: (event: { type: string; detail?: unknown }) => void): Unsubscribe;
  isOnline(): boolean;
  write(message: object): Promise<void>;
  writeRooms(action: 'join' | 'leave', room: string): void;
  isRoomActive(room: string): boolean;
  requestRoomByName(room: string): void;
  releaseRoomByName(room: string): void;
  requestRoom(kind: string, id?: number | string, postfix?: string): void;
  releaseRoom(kind: string, id?: number | string, postfix?: string): void;
  /** Returns the id of this connection, by which the server excludes it from pushes. Undefined if it is closed. */
  getSparkId(): Promise<string | null | undefined>;
  /** Joins the rooms again, because the server removes a client when the token of its request expires. */
  rejoinRooms(): void;
  reconnect(): void;
  startup(): void;
  close(): void;
}

export interface AbortRequestService {
  start(params: { abortKey?: string | null; name: string }): AbortableRequest;
  abort(abortKey: string): void;
  isAbortError(error: unknown): boolean;
}

export interface AbortableRequest {
  /** True once a newer request has started under the same key. */
  wasAborted(): boolean;
  getAbortError(): Error;
  end(): void;
}

/** The language that the server is asked to respond in; null until a page has set one. */
export interface LanguageService {
  get(): string | null;
  set(language: string): string;
}
