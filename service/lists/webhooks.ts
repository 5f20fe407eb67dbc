import { CODES, type TriggerType, type Webhook } from '../../src/shared/records';
import { may } from '../access/rights';
import type { StoredActivity } from '../activity/activities';
import { table } from '../db/database';
import { activityAdded } from '../events';

/** URLs that are called when a list changes. */
export const webhooks = table<Webhook>('webhooks', { columns: ['uuid', 'listId'] });

/** Nothing is sent. Calls are stored and shown on the page /webhook-deliveries, which anybody can open, so they contain only ids. */
export interface Delivery {
  id: number;
  webhookId: number;
  /** Only the host is stored: the rest of the URL is the receiver's secret. */
  host: string;
  triggerType: TriggerType;
  listId: number;
  listEntryId: number | null;
  created_at: string;
}

export const deliveries = table<Delivery>('webhookDeliveries', { columns: ['listId'] });

const { activityTypes, activityCreatedIn, triggerTypes } = CODES;

function triggersOf({ type, created_in, elementId }: StoredActivity): TriggerType[] {
  if (type === activityTypes.COMMENT) return [triggerTypes.COMMENT_CREATED];
  if (type === activityTypes.DELETED_ENTRIES) return [triggerTypes.ENTRY_DEPRECATED];
  const changed = [triggerTypes.ENTRY_UPDATED, ...(elementId ? [triggerTypes.ENTRIES_CHANGED_FOR_ELEMENT] : [])];
  if (type === activityTypes.BULK_COUNT) return changed;
  if (created_in !== activityCreatedIn.LIST_ENTRY) return [];
  if (type === activityTypes.CREATED_AT) return [triggerTypes.ENTRY_CREATED];
  if (type === activityTypes.DEPRECATED_AT) return [triggerTypes.ENTRY_DEPRECATED];
  return type === activityTypes.UPDATED_AT ? changed : [];
}

activityAdded.listen((activity) => {
  const { listId, listEntryId } = activity;
  const triggers = triggersOf(activity);
  if (!listId || triggers.length === 0) return;
  for (const { id: webhookId, triggerType, url, created_by } of webhooks.where({ listId })) {
    // Skip webhooks whose creator has left the list.
    if (!triggers.includes(triggerType) || !may({ userId: created_by }, 'getListEntries', 'list', listId)) continue;
    deliveries.insert({ webhookId, host: new URL(url).host, triggerType, listId, listEntryId });
  }
});
