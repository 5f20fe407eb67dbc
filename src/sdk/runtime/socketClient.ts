import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import type { SocketMessage } from '../types';

/** A received message. Messages that cannot be parsed have no `messagetype`. */
type Incoming = Partial<SocketMessage> | { messagetype: 'heartbeat' } | { messagetype: 'connection'; id: string };

interface Options {
  url: string;
  WebSocket: typeof globalThis.WebSocket;
}

const openingTimeout = 20_000;
const heartbeatTimeout = 120_000;
const firstDelay = 2000;
const growth = 1.3;
const maximalAttempts = 10;

/**
 * A WebSocket client that reconnects automatically, and gives up after ten failed attempts in a row. The server first sends the id of
 * the connection, and then regular heartbeats. Both are handled here.
 */
export function makeSocketClient({ url, WebSocket }: Options) {
  const opened = ChangeCallbackMixin();
  const reconnectScheduled = ChangeCallbackMixin<{ attempt: number; retries: number }>();
  const ended = ChangeCallbackMixin();
  const received = ChangeCallbackMixin<Partial<SocketMessage>>();

  /** Also null between two attempts. */
  let socket: WebSocket | null = null;
  let id: string | null = null;
  let whoWaitsForId: ((id: string) => void)[] = [];
  let attempts = 0;
  let lastSignOfLife = Date.now();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const wait = (action: () => void, delay: number) => {
    clearTimeout(timer);
    timer = setTimeout(action, delay);
  };

  /** Closes the socket and ignores its further events. */
  function drop() {
    clearTimeout(timer);
    const dropped = socket;
    socket = null;
    id = null;
    whoWaitsForId = [];
    dropped?.close();
  }

  function lose() {
    drop();
    if (attempts >= maximalAttempts) {
      attempts = 0;
      ended.triggerChange();
      return;
    }
    attempts++;
    wait(connect, firstDelay * growth ** (attempts - 1));
    reconnectScheduled.triggerChange({ attempt: attempts, retries: maximalAttempts });
  }

  function noteLife() {
    lastSignOfLife = Date.now();
    wait(lose, heartbeatTimeout);
  }

  function receive(text: string) {
    noteLife();
    let message: Incoming;
    try {
      message = JSON.parse(text);
    } catch {
      message = { unreadable: text.slice(0, 100) };
    }
    if (message?.messagetype === 'heartbeat') return;
    if (message?.messagetype === 'connection') {
      id = message.id;
      for (const resolve of whoWaitsForId.splice(0)) resolve(message.id);
      return;
    }
    received.triggerChange(message);
  }

  function connect() {
    const current = new WebSocket(url);
    socket = current;
    wait(lose, openingTimeout);
    current.onopen = () => {
      if (current !== socket) return;
      attempts = 0;
      noteLife();
      opened.triggerChange();
    };
    current.onmessage = ({ data }) => {
      if (current === socket) receive(String(data));
    };
    // an error also closes the socket, and its event contains no details
    current.onerror = () => {};
    current.onclose = () => {
      if (current === socket) lose();
    };
  }

  return {
    onOpened: opened.onChange,
    onReconnectScheduled: reconnectScheduled.onChange,
    onEnded: ended.onChange,
    onMessage: received.onChange,

    open() {
      drop();
      attempts = 0;
      connect();
    },
    end() {
      drop();
      ended.triggerChange();
    },
    /**
     * The time of the last message, including those of the previous connection. It shows if a connection is dead, which the browser
     * may notice much later.
     */
    getLastSignOfLife: () => lastSignOfLife,
    /** Messages are lost while there is no connection, so callers must repeat them after each opening. */
    write(message: Record<string, unknown>) {
      if (socket?.readyState === WebSocket.OPEN) socket.send(JSON.stringify(message));
    },
    /** Resolves with the id that the server gave this connection, as soon as it is known. */
    requestId(resolve: (id: string) => void) {
      if (id) resolve(id);
      else whoWaitsForId.push(resolve);
    },
  };
}
