import { isEqual, mapValues, omit, pickBy } from 'lodash-es';
import { CODES, type View } from '../../src/shared/records';
import { type Grant, grantOf, type Holder } from '../access/rights';
import { table } from '../db/database';
import { withoutForeignConditions } from './publishedForms';

/** Settings by name: the reader's own value, and the shared value at the time when it was set. */
type Choices = Record<string, { own?: unknown; shared?: unknown }>;

/**
 * Settings that readers have changed in a shared view. They apply to that reader only, and each one only until somebody changes it
 * for everybody.
 */
const ownSettings = table<{ id: number; listId: number; viewId: number; userId: number; choices: Choices; updated_at: string }>(
  'ownViewSettings',
  { columns: ['listId', 'viewId', 'userId'] },
);

/** The right to update views lets readers change only their own settings. Changing them for everybody takes the right to add views. */
export const maySetForAll = ({ permissions }: Grant) => permissions.includes('createListViews');

/** Who only fills in a form, or visits a published list, learns neither who gets the answers by e-mail nor about other fields. */
function asFilledIn(view: View, grant: Grant | null): View {
  const isMember = grant && !grant.isPublic && grant.permissions.includes('getListEntries');
  if (isMember || view.type !== CODES.viewTypes.FORM) return view;
  return withoutForeignConditions({ ...view, settings: omit(view.settings, ['confirmationEmail', 'confirmationEmailTemplate']) });
}

/** Returns a view of a list as its holder sees it, with the user's own settings. */
export function asSetBy(holder: Holder, shared: View): View {
  const { userId } = holder;
  if (!shared.isPublic || !shared.listId) return shared;
  const grant = grantOf(holder, 'list', shared.listId);
  const view = asFilledIn(shared, grant);
  const found = userId && ownSettings.first({ viewId: view.id, userId });
  if (!found || !grant) return view;
  const updated_at = [found.updated_at, view.updated_at].sort()[1];
  // Keep the later timestamp: clients with the user's own version would ignore an earlier one as outdated.
  if (maySetForAll(grant)) return { ...view, updated_at };
  const current = pickBy(found.choices, ({ shared }, name) => isEqual(shared, view.settings[name]));
  const settings = pickBy({ ...view.settings, ...mapValues(current, ({ own }) => own) }, (value) => value !== undefined);
  return { ...view, settings, updated_at };
}

/** Stores the user's own settings. `view` must have the shared ones. */
export function storeOwnSettings(userId: number, { id: viewId, listId, settings: shared }: View, settings: View['settings']): void {
  const names = Object.keys({ ...shared, ...settings }).filter((name) => !isEqual(settings[name], shared[name]));
  const choices = Object.fromEntries(names.map((name) => [name, { own: settings[name], shared: shared[name] }]));
  const found = ownSettings.first({ viewId, userId });
  if (found) ownSettings.update(found.id, { choices });
  else ownSettings.insert({ listId: listId!, viewId, userId, choices });
}

/** Returns when the user last changed their own settings in a list. */
export const ownSettingsStamp = (listId: number, userId: number | null): string | null =>
  (userId &&
    ownSettings
      .where({ listId, userId })
      .map(({ updated_at }) => updated_at)
      .sort()
      .at(-1)) ||
  null;
