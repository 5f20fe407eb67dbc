import type { AuthenticationService } from '../shell/contracts';

/** Calls back with the id of the signed-in user (immediately if there is one), and with undefined after a sign-out. */
export function onUserChange(
  { currentUser$ }: Pick<AuthenticationService, 'currentUser$'>,
  callback: (userId: number | undefined) => void,
) {
  let lastId: number | undefined;
  currentUser$.stream((user) => {
    if (user?.id === lastId) return;
    lastId = user?.id;
    callback(lastId);
  });
}
