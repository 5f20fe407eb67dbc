import type { ResourceTag } from '../../src/shared/records';
import { findByResourceTag } from '../../src/shared/utils/entries/tasks';
import { may } from '../access/rights';
import type { StoredUser } from '../db/tables';
import { caller, queuePush, runForCaller } from '../http/caller';
import { defaultName } from './defaultNames';
import { makeList } from './lists';
import { makeWorkspace, workspacesWithLists } from './workspaces';

const appType = 'pemmo';
const owned = (tag: string): ResourceTag[] => [{ appType, tag, isOwner: true }];

/**
 * Creates the list in which a user of the task edition writes down the first tasks, unless they have one or may not create workspaces.
 * Later, the user may do without it.
 */
export function makeInbox(user: StoredUser): void {
  const holder = { userId: user.id };
  const { pushes } = runForCaller({ ...caller(), user, holder, appType }, () => {
    const { organizationId } = user;
    if (
      findByResourceTag(
        workspacesWithLists(holder).flatMap(({ lists }) => lists),
        { appType, tag: 'inbox' },
      )
    )
      return;
    if (organizationId && !may(holder, 'createWorkspaceInOrganization', 'organization', organizationId)) return;
    const workspace = makeWorkspace(user, { name: defaultName('My workspace'), organizationId, resourceTags: owned('defaultFolder') });
    makeList(workspace, { name: defaultName('Inbox'), resourceTags: owned('inbox') });
  });
  pushes.forEach(queuePush);
}
