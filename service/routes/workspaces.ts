import { caller } from '../caller';
import { failure } from '../errors';
import { route } from '../route';
import { workspacesWithLists } from '../workspaces';

export default [
  // the token of a password-protected access may belong to no user, and still opens something
  route('GET /api/v1/users/me/workspacesWithLists', 'public', {
    handle() {
      if (!caller().session && !caller().user) throw failure('UNAUTHENTICATED');
      return workspacesWithLists(caller().holder);
    },
  }),
];
