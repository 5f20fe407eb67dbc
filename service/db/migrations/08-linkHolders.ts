import { userIdsOf } from '../../access/accesses';
import { linkKeys, mayUse } from '../../lists/linkSecrets';
import type { Step } from '../database';
import { lists, users } from '../tables';

/** The links to a list's calendar and mailbox contained the same hash for all members. It works while all of them may use it. */
export const nameLinkHolders: Step = () => {
  for (const list of lists.select("data ->> '$.settings.iCalLink.hash' IS NOT NULL OR data ->> '$.settings.emails.hash' IS NOT NULL")) {
    const shared = linkKeys.filter((key) => list.settings?.[key]?.hash && !list.settings[key].userIds);
    if (!shared.length) continue;
    const members = userIdsOf({ listId: list.id }).filter((id) => users.get(id)?.registered_at);
    const named = shared.map((key) => [
      key,
      { ...list.settings![key], userIds: members.filter((userId) => mayUse({ userId }, list.id, key)) },
    ]);
    lists.update(list.id, { settings: { ...list.settings, ...Object.fromEntries(named) } });
  }
};
