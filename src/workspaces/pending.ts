import type { Pending } from '../framework/standIns';

export default {
  ListUsersDialog: { meanwhile: 'The members of a list are not shown.' },
} satisfies Pending;
export default {} satisfies Pending;

/** Named by the router, and not written yet. */
export const templates = ['/templates/workspaces/tavrin-workspace-state'];
