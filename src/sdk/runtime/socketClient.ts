import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import type { SocketMessage } from '../types';

/** What the socket receives. Without a `messagetype` it could not be read. */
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
 * A websocket that comes back after a loss. It gives up after ten attempts in a row.
 * The server sends the connection's id first, and then a heartbeat again and again; both stay in here.
 */
export function makeSocketClient({ url, WebSocket }: Options) {
  const opened = ChangeCallbackMixin();
  const reconnectScheduled = ChangeCallbackMixin<{ attempt: number; retries: number }>();
  const ended = ChangeCallbackMixin();
  const received = ChangeCallbackMixin<Partial<SocketMessage>>();

  /** Null between two attempts, too. */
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
    // a failure closes the socket too, and its event says nothing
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
    /** The time of the last message, also from the previous connection: a connection can be dead for long before it is noticed. */
    getLastSignOfLife: () => lastSignOfLife,
    /** Messages are lost while there is no connection: callers must send what they need after each opening. */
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
