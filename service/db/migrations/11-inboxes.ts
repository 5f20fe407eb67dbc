import { makeInbox } from '../../lists/inbox';
import type { Step } from '../database';
import { users } from '../tables';

/** The task edition began without a list. */
export const makeMissingInboxes: Step = (database) => {
  const usesEdition = `EXISTS (SELECT 1 FROM json_each(users.data, '$.appInstances') WHERE value ->> 'appType' = 'pemmo')`;
  users.select(`data ->> 'deprecated_at' IS NULL AND data ->> 'hadInbox' IS NULL AND ${usesEdition}`).forEach(makeInbox);
  database.exec(`UPDATE users SET data = json_remove(data, '$.hadInbox')`);
};
