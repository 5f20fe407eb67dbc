/*
 * Turns a single socket client into a service with typed events and counted room requests. Callers
 * request and release rooms; the changes gather in two sets and leave together in one flush, with
 * access token and links added. The client's callbacks and the connection checker drive the online
 * state, from which the events "online", "offline", "disconnected" and "reconnected" follow. The
 * rooms in use are remembered apart from the connection, so they can be joined again whenever it
 * opens. Nothing connects before startup() or a report from the checker.
 */
import { ChangeCallbackMixin, type ChangeCallbacks } from '../../shared/utils/changeCallback';
import type { BuildConstants, ConnectionChecker, SocketMessage, SocketService, UrlUtils } from '../types';
import { makeSocketClient } from './socketClient';

interface Options {
  WebSocket: typeof globalThis.WebSocket;
  getAccessToken: () => Promise<string | null>;
  getLinks: () => Promise<string[]>;
  urlUtils: UrlUtils;
  connectionChecker: Pick<ConnectionChecker, 'onConnectionChanged'>;
  globals: Pick<BuildConstants, 'appType' | 'pretendToBeOffline'>;
}

interface InternalEvent {
  type: string;
  detail?: unknown;
}

/**
 * Milliseconds before a loss is announced as "disconnected". Shorter ones only cause "offline" and
 * "online".
 */
const graceForLosses = 30_000;
/** The server sends messages more often than this, so a longer silence means that the connection is dead. */
const longestSilence = 100_000;
/**
 * An opening within this time after the previous one counts as part of a burst.
 */
const rejoinDelay = 10_000;
const patienceForId = 50;

/** Maps the names of user rooms to the suffix of the list rooms that they replace. */
const listRoomsOfUserRoom = {
  tavrin_room_useractivities_: '_activities',
  tavrin_room_userlistentries_: '_listentries',
};

/** Manages the push connection to the server, and the rooms that it has joined. */
export function makeSocketService({ WebSocket, getAccessToken, getLinks, urlUtils, connectionChecker, globals }: Options): SocketService {
  // browsers before 2024 only accept URLs with the scheme "ws" or "wss"
  const url = `${urlUtils.getAbsolutePath('').replace(/^http/, 'ws')}?appType=${encodeURIComponent(globals.appType)}`;
  const client = makeSocketClient({ url, WebSocket });
  const subscribers = new Map<string, ChangeCallbacks<InternalEvent>>();
  // Holds a room exactly as long as roomRequestCounts has an entry for it. Both must change
  // together.
  const currentRooms = new Set<string>();
  const roomRequestCounts = new Map<string, number>();
  // Changes waiting for the next flush. A room is in at most one of the two sets.
  const joins = new Set<string>();
  const leaves = new Set<string>();
  let isOpen = false;
  // True from startup() until the client has opened or given up, which prevents a second attempt
  // alongside. It stays false during retries after a loss, so a good report from the checker can
  // reconnect without waiting for them.
  let openRequestPending = false;
  let connectionWasOpenAtLeastOnce = false;
  let flushTimer: ReturnType<typeof setTimeout> | undefined;
  let rejoinTimer: ReturnType<typeof setTimeout> | undefined;
  let lossTimer: ReturnType<typeof setTimeout> | undefined;
  let lossWasReported = false;

  const notify = (type: string, detail?: unknown) => subscribers.get(type)?.triggerChange({ type, detail });

  // Acts only on a real change, so repeated retries don't repeat "offline". The plain event comes
  // first, then "reconnected" or "disconnected".
  function setIsOpen(value: boolean) {
    if (value !== isOpen) {
      isOpen = value;
      notify(value ? 'online' : 'offline');
      (value ? onOnline : onLoss)();
    }
    if (value) connectionWasOpenAtLeastOnce = true;
  }

  function onOnline() {
    // Works only because setIsOpen has already set isOpen; rejoinRooms does nothing otherwise.
    service.rejoinRooms();
    // after a burst of requests, join the rooms once more
    const isBurst = rejoinTimer !== undefined;
    clearTimeout(rejoinTimer);
    // With openings at 0 and 2 seconds, the rooms are joined at both times and again at 12
    // seconds. A single opening only lets the timer expire, which ends the burst.
    rejoinTimer = setTimeout(() => {
      rejoinTimer = undefined;
      if (isBurst) service.rejoinRooms();
    }, rejoinDelay);

    clearTimeout(lossTimer);
    lossTimer = undefined;
    if (lossWasReported) notify('reconnected');
    lossWasReported = false;
  }

  function onLoss() {
    // Both the socket and the checker can report the same loss, so a running timer or an earlier
    // report makes this a no-op. Before the first opening there is nothing to lose.
    if (!connectionWasOpenAtLeastOnce || lossTimer !== undefined || lossWasReported) return;
    const report = () => {
      lossTimer = undefined;
      lossWasReported = true;
      notify('disconnected');
    };
    // a device that was asleep has missed all messages since then
    if (Date.now() - client.getLastSignOfLife() > longestSilence) report();
    else lossTimer = setTimeout(report, graceForLosses);
  }

  async function flushRooms() {
    if (!isOpen) console.warn('Wanted to join rooms but the connection is not open, yet');
    // Copies the sets before they are cleared, because write() continues asynchronously. Changes
    // made meanwhile belong to the next flush.
    const changes = [
      { action: 'join', rooms: [...joins] },
      { action: 'leave', rooms: [...leaves] },
    ];
    joins.clear();
    leaves.clear();
    for (const { action, rooms } of changes) {
      // Nobody awaits the flush, so a failed lookup of token or links has to be caught here.
      if (rooms.length) service.write({ messagetype: 'rooms', action, rooms }).catch((error) => console.error('Rooms not sent', error));
    }
  }

  function read(message: Partial<SocketMessage>) {
    // The text "null" is valid JSON, hence the fallback. Such a message ends at the check for
    // messagetype.
    const { messagetype, modelName, data } = message ?? {};
    if (!messagetype) {
      console.error('SocketService :: Socket message was malformed and could not be read!', message);
      return;
    }
    console.debug(`socket::${messagetype}::${modelName}`);
    if (messagetype === 'push' || messagetype === 'sync' || messagetype === 'broadcast') {
      // Passes on the whole message, whereas an error event carries only its data.
      notify(`socket::${messagetype}::${modelName}`, message);
    } else if (messagetype === 'error') {
      if (data) notify('error', data);
      else if (message.error) console.error(message.error);
    }
  }

  client.onOpened(() => {
    openRequestPending = false;
    setIsOpen(true);
    console.info('Connection is alive and kicking');
  });
  client.onReconnectScheduled(({ attempt, retries }) => {
    // Leaves openRequestPending alone: the client is still busy with a first connection that has
    // not opened.
    setIsOpen(false);
    console.info(`Reconnecting. This is attempt ${attempt} out of ${retries}`);
  });
  client.onEnded(() => {
    openRequestPending = false;
    setIsOpen(false);
    console.info('Disconnected');
  });
  client.onMessage(read);

  // Kind "list", id 5 and postfix "activities" give "tavrin_room_list_5_activities". Missing and
  // empty pieces are left out, but the id 0 is kept.
  const nameOf = (kind: string, id?: number | string, postfix?: string) =>
    ['tavrin_room', kind, id, postfix].filter((piece) => piece !== undefined && piece !== null && piece !== '').join('_');

  const service: SocketService = {
    on(type, observer) {
      let callbacks = subscribers.get(type);
      if (!callbacks) {
        callbacks = ChangeCallbackMixin<InternalEvent>();
        subscribers.set(type, callbacks);
      }
      return callbacks.onChange(observer);
    },
    isOnline: () => isOpen,

    async write(message) {
      const [accessToken, links] = await Promise.all([getAccessToken(), getLinks()]);
      client.write({ ...message, accessToken, links });
    },
    // The last action for a room wins: a join followed by a leave sends only the leave. Each call
    // restarts the timer, so the changes of one synchronous run share a flush.
    writeRooms(action, room) {
      const [wanted, other] = action === 'join' ? [joins, leaves] : [leaves, joins];
      wanted.add(room);
      other.delete(room);
      clearTimeout(flushTimer);
      flushTimer = setTimeout(flushRooms);
    },

    isRoomActive: (room) => currentRooms.has(room),
    requestRoomByName(room) {
      currentRooms.add(room);
      const count = roomRequestCounts.get(room) ?? 0;
      roomRequestCounts.set(room, count + 1);
      // Further requests only raise the count, as the room is already joined or about to be.
      if (count === 0) service.writeRooms('join', room);
    },
    releaseRoomByName(room) {
      // A release without a request gives -1, which still sends a leave.
      const count = (roomRequestCounts.get(room) ?? 0) - 1;
      if (count > 0) {
        roomRequestCounts.set(room, count);
        return;
      }
      const forget = (name: string) => {
        currentRooms.delete(name);
        roomRequestCounts.delete(name);
      };
      forget(room);
      // Releasing "tavrin_room_useractivities_1" also forgets "tavrin_room_list_5_activities",
      // whatever its count. The next request for that room then starts at 0 and joins it again.
      for (const [userRoom, ending] of Object.entries(listRoomsOfUserRoom)) {
        if (!room.startsWith(userRoom)) continue;
        // leaving the user's room also leaves these on the server
        for (const name of [...currentRooms]) if (name.startsWith('tavrin_room_list_') && name.endsWith(ending)) forget(name);
      }
      service.writeRooms('leave', room);
    },
    requestRoom(kind, id, postfix) {
      if (id === undefined || id === null || id === '') console.error('SocketService.requestRoom: Invalid id', id);
      else service.requestRoomByName(nameOf(kind, id, postfix));
    },
    releaseRoom: (kind, id, postfix) => service.releaseRoomByName(nameOf(kind, id, postfix)),

    getSparkId: () =>
      new Promise((resolve) => {
        if (!isOpen) return resolve(undefined);
        // The client's answer and the timer compete; a promise ignores the later one. The timer
        // passes no value, so a missing answer resolves to undefined.
        client.requestId(resolve);
        setTimeout(resolve, patienceForId);
      }),

    rejoinRooms() {
      if (isOpen) for (const room of currentRooms) service.writeRooms('join', room);
    },
    reconnect() {
      // Must precede startup(), which returns early while isOpen is set. As the state is already
      // offline when the client ends, "offline" isn't sent twice.
      setIsOpen(false);
      client.end();
      // the pending request was lost with the connection
      openRequestPending = false;
      service.startup();
    },
    startup() {
      if (globals.pretendToBeOffline || isOpen || openRequestPending) return;
      openRequestPending = true;
      client.open();
    },
    close() {
      if (isOpen) client.end();
    },
  };

  let wasLost = false;
  connectionChecker.onConnectionChanged(({ onLine }) => {
    // a connection that remained open while the server was unreachable may be dead
    if (!onLine) onLoss();
    else if (!openRequestPending && (wasLost || !isOpen)) service.reconnect();
    wasLost = !onLine;
  });
  return service;
}
