import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { omit } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { type WebSocket, WebSocketServer } from 'ws';
import type { PushMessage, RoomsMessage } from '../../src/shared/records';
import { grantOf, type Holder, may } from '../access/rights';
import { findLinkedLists, ipAddressOf } from '../auth/identify';
import { hashToken } from '../auth/secrets';
import { accesses, sessions, users } from '../db/tables';
import { stringifyFor } from '../lists/linkSecrets';
import { type Caller, runForCaller } from './caller';
import { isFromOwnPage, isOwnHost } from './ownHost';
import type { Audience, Push } from './pushes';

interface Room {
  holder: Holder;
  sessionId: number | null;
}

interface Connection {
  id: string;
  socket: WebSocket;
  ip: string;
  rooms: Map<string, Room>;
}

const HEARTBEAT_INTERVAL = 30_000;
const MAXIMAL_MESSAGE = 256 * 1024;
const MAXIMAL_ROOMS_A_MESSAGE = 2000;
const MESSAGE_TOO_BIG = 1009;
/** What may wait for a client that does not read its messages. It would fill the server's memory. */
const MAXIMAL_UNREAD = 1024 * 1024;

const userRoom = /^tavrin_room_(user|userlistentries|useractivities)_(\d{1,15})$/;
const resourceRoom = /^tavrin_room_(list|workspace)_(\d{1,15})(?:_(listentries|activities))?$/;
const topicOfUserRoom = { user: undefined, userlistentries: 'listentries', useractivities: 'activities' } as const;

/** Whether somebody may join a room. Users may join their own rooms, and everybody those of resources that they can see. */
function mayEnter(name: string, holder: Holder) {
  const [, , ownerId] = userRoom.exec(name) ?? [];
  if (ownerId) return holder.userId === Number(ownerId);
  const [, resource, id] = resourceRoom.exec(name) ?? [];
  return id ? grantOf(holder, resource as 'list' | 'workspace', Number(id)) !== null : false;
}

/** Changes to public resources are sent only to clients that have them open, not to every user. */
function mayHear(to: Audience, room: string, holder: Holder) {
  if ('organizationId' in to) {
    const grant = grantOf(holder, 'organization', to.organizationId);
    if (to.permission) return grant?.permissions.includes(to.permission) ?? false;
    return grant !== null || (to.users ?? []).includes(holder.userId ?? 0);
  }
  if ('users' in to) return to.users.includes(holder.userId ?? 0);
  const [resource, id] = 'listId' in to ? (['list', to.listId] as const) : (['workspace', to.workspaceId] as const);
  const grant = grantOf(holder, resource, id);
  if (!grant || (grant.isPublic && userRoom.test(room))) return false;
  return !to.permission || grant.permissions.includes(to.permission);
}

/** Whether a message is meant for a room, regardless of rights. */
function belongs(to: Audience, name: string) {
  const topic = 'topic' in to ? to.topic : undefined;
  const [, kind] = userRoom.exec(name) ?? [];
  if (kind) return topicOfUserRoom[kind as keyof typeof topicOfUserRoom] === topic;
  const target = 'listId' in to ? `list_${to.listId}` : 'workspaceId' in to ? `workspace_${to.workspaceId}` : null;
  // changes of accesses are sent to users, not to everybody who has the list open
  const isPersonal = 'permission' in to;
  return !isPersonal && target !== null && name === `tavrin_room_${target}${topic ? `_${topic}` : ''}`;
}

/** Whether somebody may know who has sent the message. Whoever may only fill in a form sees no members. */
function maySeeSender(to: Audience, holder: Holder) {
  if ('listId' in to) return may(holder, 'getListAccesses', 'list', to.listId);
  return !('workspaceId' in to) || may(holder, 'getWorkspaceAccesses', 'workspace', to.workspaceId);
}

/** Whether leaving a user's room also ends this room of a single list. */
function endsWith(name: string, left: string) {
  const [, kind] = userRoom.exec(left) ?? [];
  const room = resourceRoom.exec(name);
  return kind !== undefined && room !== null && room[3] === topicOfUserRoom[kind as keyof typeof topicOfUserRoom];
}

/** The WebSocket server for push messages. `read` runs functions that need the database. */
export function makeSockets(read: <Result>(work: () => Result) => Result) {
  const server = new WebSocketServer({ noServer: true, maxPayload: MAXIMAL_MESSAGE });
  const connections = new Set<Connection>();
  let areRefused = false;
  let sessionsSeen = 0;

  function send({ socket }: Connection, message: PushMessage, holder?: Holder) {
    if (socket.readyState !== socket.OPEN) return;
    // its client reconnects, and loads what it has missed
    if (socket.bufferedAmount > MAXIMAL_UNREAD) socket.terminate();
    else socket.send(holder ? stringifyFor(holder, message) : JSON.stringify(message));
  }

  const heartbeat = setInterval(() => {
    for (const connection of connections) send(connection, { messagetype: 'heartbeat' });
  }, HEARTBEAT_INTERVAL);
  heartbeat.unref();

  function join(connection: Connection, { rooms, accessToken, links }: RoomsMessage) {
    const session = accessToken ? sessions.first({ hash: hashToken(accessToken) }) : undefined;
    if (accessToken && !session) return;
    const holder = {
      userId: session?.userId ?? null,
      accessId: session?.accessId,
      linkedListIds: findLinkedLists(links ?? []),
      isDelegated: Boolean(session?.clientId),
      ip: connection.ip,
    };
    for (const name of rooms) {
      if (mayEnter(name, holder)) connection.rooms.set(name, { holder, sessionId: session?.id ?? null });
    }
  }

  function leave(connection: Connection, { rooms }: RoomsMessage) {
    for (const left of rooms) {
      for (const name of connection.rooms.keys()) if (name === left || endsWith(name, left)) connection.rooms.delete(name);
    }
  }

  function receive(connection: Connection, text: string) {
    const message = parse(text);
    if (message && message.rooms.length > MAXIMAL_ROOMS_A_MESSAGE) return connection.socket.close(MESSAGE_TOO_BIG, 'Too many rooms.');
    if (message?.action === 'join') read(() => join(connection, message));
    if (message?.action === 'leave') leave(connection, message);
  }

  /** What fails for one connection concerns no other. Its client reconnects, and loads what it has missed. */
  function isolate(connection: Connection, work: () => void) {
    try {
      work();
    } catch (error) {
      console.error('A WebSocket connection failed and was closed:', error);
      connection.socket.close();
    }
  }

  /** Removes connections from rooms that they joined with an ended session. Clients then reconnect, and learn that the session is over. */
  function leaveRoomsOfEndedSessions() {
    if (sessions.version() === sessionsSeen) return;
    sessionsSeen = sessions.version();
    for (const { rooms, socket } of connections) {
      const ended = [...rooms].filter(
        ([, { sessionId, holder }]) => sessionId && !(sessions.get(sessionId) && (!holder.accessId || accesses.get(holder.accessId))),
      );
      for (const [name] of ended) rooms.delete(name);
      if (ended.length) socket.close();
    }
  }

  function deliver({ to, message, toSender, exceptToken, forUser, mayHear: isForReceiver }: Push, sender: Caller) {
    const { sparkId, session } = sender;
    const isFor = (holder: Holder) =>
      !isForReceiver ||
      runForCaller({ ...sender, user: users.get(holder.userId) ?? null, session: null, token: null, holder }, isForReceiver).result;
    const deliverTo = (connection: Connection) => {
      const rooms = [...connection.rooms];
      if (exceptToken && session && rooms.some(([, room]) => room.sessionId === session.id)) return;
      const room = rooms.find(([name, { holder }]) => belongs(to, name) && mayHear(to, name, holder) && isFor(holder))?.[1];
      const own = room && (forUser ? forUser(message, room.holder) : message);
      if (own) send(connection, maySeeSender(to, room.holder) ? own : omit(own, 'user'), room.holder);
    };
    for (const connection of connections) {
      if (connection.id !== sparkId || toSender) isolate(connection, () => deliverTo(connection));
    }
  }

  return {
    upgrade(request: IncomingMessage, socket: Duplex, head: Buffer) {
      if (areRefused) return socket.destroy();
      if (!isOwnHost(request.headers.host ?? '') || !isFromOwnPage(request.headers))
        return socket.on('error', () => socket.destroy()).end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
      server.handleUpgrade(request, socket, head, (webSocket) => {
        const connection: Connection = { id: createUuid(), socket: webSocket, ip: ipAddressOf(request), rooms: new Map() };
        connections.add(connection);
        webSocket.on('message', (data) => isolate(connection, () => receive(connection, String(data))));
        webSocket.on('close', () => connections.delete(connection));
        webSocket.on('error', () => webSocket.terminate());
        send(connection, { messagetype: 'connection', id: connection.id });
      });
    },
    deliver(pushes: readonly Push[], caller: Caller) {
      if (!connections.size) return;
      read(() => {
        leaveRoomsOfEndedSessions();
        for (const push of pushes) deliver(push, caller);
      });
    },
    /** Closes all connections. `refuse` also rejects new ones, until this is called with false. */
    drop({ refuse = false } = {}) {
      areRefused = refuse;
      for (const { socket } of connections) socket.terminate();
    },
    close() {
      clearInterval(heartbeat);
      for (const { socket } of connections) socket.terminate();
      server.close();
    },
  };
}

const areTexts = (values: unknown) => Array.isArray(values) && values.every((value) => typeof value === 'string');

function parse(text: string): RoomsMessage | null {
  try {
    const message = JSON.parse(text);
    const isValid =
      message?.messagetype === 'rooms' &&
      areTexts(message.rooms) &&
      (message.links == null || areTexts(message.links)) &&
      (message.accessToken == null || typeof message.accessToken === 'string');
    return isValid ? message : null;
  } catch {
    return null; // ignore all other messages
  }
}

export type Sockets = ReturnType<typeof makeSockets>;
