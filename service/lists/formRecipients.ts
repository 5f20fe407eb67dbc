import { without } from 'lodash-es';
import type { FormSettings, View } from '../../src/shared/records';
import { type Grant, memberGrantOf } from '../access/rights';
import { findRecipient } from '../auth/accounts';
import { lists, type StoredAccess, views } from '../db/tables';
import { pushViews } from '../http/pushes';

/** Those to whom a form mails all answers. */
const recipientsOf = ({ settings }: View) => [(settings as FormSettings).confirmationEmail ?? []].flat();

/** Returns what the list shows to the member with this e-mail address. */
function grantOfRecipient({ listId }: View, address: unknown): Grant | null {
  const [list, record] = [lists.get(listId), typeof address === 'string' && findRecipient(address)];
  return list && record ? memberGrantOf({ userId: record.userId, mayReturn: true }, list) : null;
}

const isLimited = (grant: Grant | null) => Boolean(grant?.elementRestrictions || grant?.entryRestrictions);

/** Returns the recipients of a form from whom its list hides something. */
const limitedRecipientsOf = (view: View) => recipientsOf(view).filter((address) => isLimited(grantOfRecipient(view, address)));

const settingsWithout = (view: View, addresses: readonly string[]) => ({
  ...view.settings,
  confirmationEmail: without(recipientsOf(view), ...addresses),
});

/** Returns the settings for the copy of a view in another list. Recipients with limits are no members there, and would get every answer in full. */
export function settingsForCopy(view: View): View['settings'] {
  const limited = limitedRecipientsOf(view);
  return limited.length ? settingsWithout(view, limited) : view.settings;
}

/**
 * Runs a change after which people may have lost what these accesses give, or an e-mail address. Recipients of forms who are no members get
 * every answer in full. So those who were members, but did not see everything, are removed.
 */
export function endFormMails<Result>(held: readonly Pick<StoredAccess, 'listId' | 'workspaceId'>[], change: () => Result): Result {
  const ofWorkspaces = lists.where({ workspaceId: held.flatMap(({ workspaceId }) => workspaceId ?? []) }).map(({ id }) => id);
  const limited = views
    .where({ listId: [...held.flatMap(({ listId }) => listId ?? []), ...ofWorkspaces] })
    .flatMap((view) => limitedRecipientsOf(view).map((address) => ({ id: view.id, address })));
  const result = change();
  for (const { id, address } of limited) {
    const view = views.get(id);
    if (!view?.listId || grantOfRecipient(view, address)) continue;
    pushViews('update', view.listId, [views.update(id, { settings: settingsWithout(view, [address]) })]);
  }
  return result;
}
