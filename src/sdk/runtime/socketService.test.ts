/*
 * Drives makeSocketService from outside, with a fake WebSocket, fake timers and a connection
 * checker that reports only when a test tells it to. start() wires these together, records the
 * connection events in heard and returns an online() helper that plays the checker. The tests open
 * or lose FakeSocket.last, advance the clock, and then compare the messages sent, the sockets
 * created and the events heard. Room messages leave through a timer followed by awaited lookups of
 * token and links, so the clock must advance with the async variant before sent is read. The list
 * of sockets is static and therefore emptied before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ConnectionReport } from '../types';
import { makeSocketService } from './socketService';
import { makeUrlUtils } from './urlUtils';

/** A fake WebSocket that is controlled by the test. */
class FakeSocket {
  static OPEN = 1;
  /**
   * Collects the sockets in order of creation, so its length tells how often the service has tried
   * to connect.
   */
  static all: FakeSocket[] = [];
  static get last() {
    // Must be read again after a reconnect, because that creates another socket. Before the first
    // one it is undefined, despite the assertion.
    return FakeSocket.all.at(-1)!;
  }
  /**
   * Follows the numbers of the WebSocket standard: 0 while connecting, 1 when open, 3 when closed.
   * The state changes before the handler runs, so a handler sees the new value.
   */
  readyState = 0;
  sent: any[] = [];
  onopen = () => {};
  onclose = () => {};
  onmessage = (_event: { data: string }) => {};
  constructor(readonly url: string) {
    FakeSocket.all.push(this);
  }
  open() {
    this.readyState = 1;
    this.onopen();
  }
  lose() {
    this.readyState = 3;
    this.onclose();
  }
  /**
   * Reports the loss synchronously, whereas a browser fires the close event later.
   */
  close() {
    this.lose();
  }
  /**
   * Parses the text again, so that tests compare objects and don't depend on the order of keys.
   */
  send(text: string) {
    this.sent.push(JSON.parse(text));
  }
  receive(message: unknown) {
    this.onmessage({ data: JSON.stringify(message) });
  }
}

beforeEach(() => {
  // Has to run before start(), because the service sets timers and compares Date.now() with the
  // last sign of life.
  vi.useFakeTimers();
  FakeSocket.all = [];
  // console.error stays audible, so unexpected errors still show up in the test output.
  for (const method of ['info', 'debug', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function start({ pretendToBeOffline = false } = {}) {
  // Replaced as soon as makeSocketService subscribes. The returned online() reads the variable
  // when called and thus reaches the service's own observer.
  let reportConnection: (report: ConnectionReport) => void = () => {};
  const service = makeSocketService({
    WebSocket: FakeSocket as any,
    getAccessToken: async () => 'token',
    getLinks: async () => ['link'],
    urlUtils: makeUrlUtils('https://a'),
    connectionChecker: {
      onConnectionChanged(observer) {
        reportConnection = observer;
        return () => {};
      },
    },
    globals: { appType: 'fendra', pretendToBeOffline },
  });
  const heard: string[] = [];
  // Subscribes before startup(), so that no event of the first connection is missed.
  for (const type of ['online', 'offline', 'reconnected', 'disconnected']) service.on(type, () => heard.push(type));
  service.startup();
  return { service, heard, online: (onLine = true) => reportConnection({ onLine, status: onLine ? 200 : 408 }) };
}

const rooms = (action: string, ...names: string[]) => ({
  ...{ messagetype: 'rooms', action, rooms: names, accessToken: 'token', links: ['link'] },
});
const activities = 'tavrin_room_useractivities_1';

test('joins rooms with the first request and leaves them with the last release, several in one message', async () => {
  const { service } = start();
  expect(FakeSocket.last.url).toBe('wss://a/?appType=fendra');
  FakeSocket.last.open();
  const { sent } = FakeSocket.last;
  const after = async (...changes: (() => void)[]) => {
    for (const change of changes) change();
    await vi.advanceTimersByTimeAsync(1);
    // Empties the array in place, so each call returns only the new messages while sent remains
    // the array that the socket fills.
    return sent.splice(0);
  };
  const request = (name: string) => () => service.requestRoomByName(name);
  const release = (name: string) => () => service.releaseRoomByName(name);

  expect(await after(request('a'), request('a'), request('b'))).toEqual([rooms('join', 'a', 'b')]);
  // Room a was requested twice, so the first release only lowers its count from 2 to 1 and sends
  // nothing.
  expect(await after(release('a'))).toEqual([]);
  // Joins are sent before leaves, although the release came first here.
  expect(await after(release('a'), request('c'))).toEqual([rooms('join', 'c'), rooms('leave', 'a')]);
  // only the last request in a burst counts
  expect(await after(request('d'), release('d'))).toEqual([rooms('leave', 'd')]);
  expect(await after(release('b'), request('b'))).toEqual([rooms('join', 'b')]);
  // The user's room includes the rooms of the lists, which end with it.
  const [entriesRoom, activitiesRoom] = ['tavrin_room_list_5_listentries', 'tavrin_room_list_5_activities'];
  await after(request(activities), request(entriesRoom), request(activitiesRoom));
  // Only the user's room is named in the message. The activities room of list 5 is forgotten
  // without a leave of its own, and the room for entries stays active because its suffix differs.
  expect(await after(release(activities))).toEqual([rooms('leave', activities)]);
  expect([entriesRoom, activitiesRoom].map(service.isRoomActive)).toEqual([true, false]);
});

test('rejoins all rooms after a lost connection, and only reports long interruptions', async () => {
  const { service, heard } = start();
  // Requested before the socket is open. The single join expected below comes from the rejoin on
  // opening.
  service.requestRoomByName('a');
  await vi.advanceTimersByTimeAsync(1);
  FakeSocket.last.open();
  await vi.advanceTimersByTimeAsync(1);
  expect(FakeSocket.last.sent).toEqual([rooms('join', 'a')]);

  FakeSocket.last.lose();
  // Enough time for the first retry, but far less than the 30 seconds after which a loss is
  // reported as "disconnected".
  await vi.advanceTimersByTimeAsync(2000);
  expect(FakeSocket.all).toHaveLength(2);
  FakeSocket.last.open();
  // The second opening came about 2 seconds after the first, within the 10 seconds that make a
  // burst, so the rooms are joined again 10 seconds later. By now that burst is over.
  await vi.advanceTimersByTimeAsync(40_000);
  expect(heard).toEqual(['online', 'offline', 'online']);
  // once immediately, and once more after the burst
  expect(FakeSocket.last.sent).toEqual([rooms('join', 'a'), rooms('join', 'a')]);

  heard.length = 0;
  FakeSocket.last.lose();
  await vi.advanceTimersByTimeAsync(29_000);
  expect(heard).toEqual(['offline']);
  // 31 seconds have passed since the loss, so the grace period of 30 seconds has run out.
  await vi.advanceTimersByTimeAsync(2000);
  FakeSocket.last.open();
  expect(heard).toEqual(['offline', 'disconnected', 'online', 'reconnected']);
});

test('reconnects after the connection was closed, has timed out, or was lost while opening', async () => {
  const { service, online } = start();
  // a reconnect while the socket is opening opens it again
  service.reconnect();
  expect(FakeSocket.all).toHaveLength(2);
  FakeSocket.last.open();
  expect(service.isOnline()).toBe(true);

  service.close();
  expect(service.isOnline()).toBe(false);
  online();
  expect(FakeSocket.all).toHaveLength(3);
  // The request to open is still pending, so this report doesn't create another socket.
  online();
  expect(FakeSocket.all).toHaveLength(3);

  // without a response, it gives up after ten attempts, until the server is reachable again
  await vi.advanceTimersByTimeAsync(1_000_000);
  // Three sockets existed before, and ten failed attempts add ten.
  expect(FakeSocket.all).toHaveLength(13);
  online();
  expect(FakeSocket.all).toHaveLength(14);

  // the connection may be dead without an event
  FakeSocket.last.open();
  // The socket remains open here. The service just remembers that the server was unreachable, and
  // the next good report replaces the socket.
  online(false);
  online();
  expect(FakeSocket.all).toHaveLength(15);
});

test('immediately reports a long interruption that nobody has noticed', async () => {
  const { heard, online } = start();
  FakeSocket.last.open();
  heard.length = 0;
  // the server cannot be reached, but the socket has not noticed
  online(false);
  // The grace period starts with the checker's report, not with the loss of the socket, so
  // "disconnected" comes before "offline".
  await vi.advanceTimersByTimeAsync(31_000);
  online();
  FakeSocket.last.open();
  expect(heard).toEqual(['disconnected', 'offline', 'online', 'reconnected']);

  // while the device sleeps, its timers stop as well
  heard.length = 0;
  // Moves the clock by an hour without firing timers. The loss is then reported at once, because
  // the last sign of life is older than 100 seconds.
  vi.setSystemTime(Date.now() + 3_600_000);
  FakeSocket.last.lose();
  await vi.advanceTimersByTimeAsync(2000);
  FakeSocket.last.open();
  expect(heard).toEqual(['offline', 'disconnected', 'online', 'reconnected']);
});

test('treats a silent connection as lost after two minutes', async () => {
  const { service } = start();
  FakeSocket.last.open();
  await vi.advanceTimersByTimeAsync(100_000);
  FakeSocket.last.receive({ messagetype: 'heartbeat' });
  // 200 seconds after opening, but only 100 since the heartbeat, so the connection still counts as
  // alive. Another 21 seconds exceed the two minutes.
  await vi.advanceTimersByTimeAsync(100_000);
  expect(service.isOnline()).toBe(true);
  await vi.advanceTimersByTimeAsync(21_000);
  expect(service.isOnline()).toBe(false);
});

test('has an id only while connected', async () => {
  const { service } = start();
  // Resolves at once because the socket isn't open; no timer has to run.
  expect(await service.getSparkId()).toBeUndefined();
  FakeSocket.last.open();
  const late = service.getSparkId();
  await vi.advanceTimersByTimeAsync(50);
  expect(await late).toBeUndefined();
  const inTime = service.getSparkId();
  FakeSocket.last.receive({ messagetype: 'connection', id: 'spark' });
  // The clock stands still here, so the timeout cannot answer and both results must come from the
  // received id.
  expect([await inTime, await service.getSparkId()]).toEqual(['spark', 'spark']);
});

test('converts messages to events by type and model', () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { service } = start();
  const heard = vi.fn();
  for (const type of ['socket::push::lists', 'socket::broadcast::entry', 'error']) service.on(type, heard);
  FakeSocket.last.open();
  const push = { messagetype: 'push', modelName: 'lists', data: { id: 1 } };
  FakeSocket.last.receive(push);
  FakeSocket.last.receive({ messagetype: 'error', data: { name: 'Full' } });
  FakeSocket.last.receive({ messagetype: 'rooms', modelName: 'lists' });
  FakeSocket.last.receive({ modelName: 'lists' });
  FakeSocket.last.onmessage({ data: 'no JSON' });
  // Subscribers of a push get the whole message, those of an error only its data. The rooms
  // message triggers no event.
  expect(heard.mock.calls).toEqual([[{ type: 'socket::push::lists', detail: push }], [{ type: 'error', detail: { name: 'Full' } }]]);
  // One error is for the message without a messagetype, the other for the text that isn't JSON.
  expect(error).toHaveBeenCalledTimes(2);
});

test('never connects while the client pretends to be offline', () => {
  const { service } = start({ pretendToBeOffline: true });
  // reconnect() ends in startup(), which holds the check, so both ways are covered.
  service.reconnect();
  expect(FakeSocket.all).toHaveLength(0);
});
