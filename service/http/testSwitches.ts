import type { IncomingMessage } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import type { ErrorCodeKey } from '../../src/shared/errorCodes';
import { users } from '../db/tables';
import { failure } from './errors';
import { boolean, fields, integer, listOf, oneOf, optional, text } from './parameters';
import { type Route, route } from './route';
import type { Sockets } from './sockets';

const disturbance = fields({
  /** The beginning of the affected requests, such as "POST /api/v1/actions" or "/alive". */
  request: text,
  /** refuse: nothing happens, and the response is an error; late: responds after `delay`; cut: done, but the response is lost. */
  kind: oneOf('refuse', 'late', 'cut'),
  /** How many requests are affected. If absent, all until the switches are set again. */
  times: optional(integer),
  delay: optional(integer),
  /** A key of the error table. The default is `UNKNOWN_ERROR`. */
  error: optional(text),
});
type Disturbance = ReturnType<typeof disturbance>;

/** Lets tests disturb the server, to see how clients cope. The routes exist only when tests ask for them. */
export function makeTestSwitches(sockets: Sockets) {
  let disturbances: Disturbance[] = [];

  const routes: Route[] = [
    route('PUT /test/disturbances', 'public', {
      body: { disturbances: listOf(disturbance) },
      handle: ({ body }) => {
        disturbances = body.disturbances;
      },
    }),
    route('PUT /test/operator', 'user', { handle: ({ user }) => void users.update(user.id, { isSuperAdmin: true }) }),
    route('PUT /test/sockets', 'public', {
      body: { refuse: optional(boolean) },
      handle: ({ body }) => sockets.drop(body),
    }),
  ];

  return {
    routes,
    /** Refuses the request, or returns what has to happen once it is done. */
    async before(method: string, path: string) {
      const found = disturbances.find(({ request, times }) => times !== 0 && `${method} ${path}`.includes(request));
      if (!found || path.startsWith('/test/')) return null;
      if (found.times) found.times--;
      if (found.kind === 'refuse') throw failure((found.error ?? 'UNKNOWN_ERROR') as ErrorCodeKey);
      return {
        async after(request: IncomingMessage) {
          if (found.kind === 'late') await wait(found.delay ?? 1000);
          if (found.kind === 'cut') request.socket.destroy();
        },
      };
    },
  };
}
