import { CODES, type TriggerType, type Webhook } from '../../src/shared/records';
import { isActive, may } from '../access/rights';
import type { StoredActivity } from '../activity/activities';
import { now, table } from '../db/database';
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

export const deliveries = table<Delivery>('webhookDeliveries', { columns: ['listId', 'webhookId', 'listEntryId', 'created_at'] });

const { activityTypes, activityCreatedIn, triggerTypes } = CODES;

function triggersOf({ type, created_in, elementId, changedData, bulk_rowcount }: StoredActivity): TriggerType[] {
  if (type === activityTypes.COMMENT) return [triggerTypes.COMMENT_CREATED];
  if (type === activityTypes.DELETED_ENTRIES) return [triggerTypes.ENTRY_DEPRECATED];
  const changed = [triggerTypes.ENTRY_UPDATED, ...(elementId ? [triggerTypes.ENTRIES_CHANGED_FOR_ELEMENT] : [])];
  if (bulk_rowcount !== null) return type === activityTypes.BULK_COUNT && !changedData?.isAdded ? changed : [triggerTypes.ENTRY_CREATED];
  if (created_in !== activityCreatedIn.LIST_ENTRY) return [];
  if (type === activityTypes.CREATED_AT) return [triggerTypes.ENTRY_CREATED];
  if (type === activityTypes.DEPRECATED_AT) return [triggerTypes.ENTRY_DEPRECATED];
  return type === activityTypes.UPDATED_AT ? changed : [];
}

/**
 * Webhooks act for their creator. They end when their creator leaves the list or is deactivated, and continue if the creator comes back.
 */
export const hasEnded = ({ created_by, listId }: Webhook): boolean =>
  !isActive(created_by) || !may({ userId: created_by }, 'getListEntries', 'list', listId);

activityAdded.listen((activity, entryIds) => {
  const { listId, type } = activity;
  const triggers = triggersOf(activity);
  if (!listId || triggers.length === 0) return;
  for (const webhook of webhooks.where({ listId })) {
    const { id: webhookId, triggerType, url } = webhook;
    if (!triggers.includes(triggerType) || hasEnded(webhook)) continue;
    for (const listEntryId of entryIds.length ? entryIds : [null]) {
      // a request that changes several fields of an entry has an activity for each
      const isRepeated = type !== activityTypes.COMMENT && deliveries.first({ webhookId, listEntryId, created_at: now() });
      if (!isRepeated) deliveries.insert({ webhookId, host: new URL(url).host, triggerType, listId, listEntryId });
    }
  }
});
