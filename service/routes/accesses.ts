import { effectiveAccesses, toOwnAccess } from '../accesses';
import { caller } from '../caller';
import { accessesOf } from '../rights';
import { route } from '../route';

export default [
  route('GET /api/v1/users/me/accesses', 'user', { handle: ({ user }) => accessesOf(user.id).map(toOwnAccess) }),
  route('GET /api/v1/users/me/sync-accesses', 'user', { handle: () => effectiveAccesses(caller().holder) }),
];
