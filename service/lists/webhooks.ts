import { CODES, type TriggerType, type Webhook } from '../../src/shared/records';
import { isActive, may } from '../access/rights';
import { now, table } from '../db/database';
import { isMadeByThisRequest, type StoredEntry } from '../entries/store';
import { findChangedKeys } from '../entries/values';
import { activityAdded, consentEnded, entryDeleted, entryWritten } from '../events';
import { syncWebhooks } from '../http/pushes';
import { elementsOf } from './elements';

interface StoredWebhook extends Webhook {
  /** The OAuth client that has made it for its creator. */
  clientId?: number | null;
}

/** URLs that are called when a list changes. */
export const webhooks = table<StoredWebhook>('webhooks', { columns: ['uuid', 'listId', 'clientId'] });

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

export const deliveries = table<Delivery>('webhookDeliveries', {
  columns: ['listId', 'webhookId', 'listEntryId', 'created_at'],
  indexes: [['webhookId', 'listEntryId', 'created_at']],
});

const { activityTypes, triggerTypes } = CODES;

/**
 * Webhooks act for their creator. They end when their creator leaves the list or is deactivated, and continue if the creator comes back.
 */
export const hasEnded = ({ created_by, listId }: Webhook): boolean =>
  !isActive(created_by) || !may({ userId: created_by }, 'getListEntries', 'list', listId);

/** Calls the webhooks of a list that wait for one of the triggers. */
function callWebhooks(listId: number, listEntryId: number | null, findTriggers: () => readonly TriggerType[]): void {
  const ofList = webhooks.where({ listId });
  const triggers = ofList.length ? findTriggers() : [];
  for (const webhook of ofList) {
    const { id: webhookId, triggerType, url } = webhook;
    if (!triggers.includes(triggerType) || hasEnded(webhook)) continue;
    // a request can write an entry several times
    const isRepeated = triggerType !== triggerTypes.COMMENT_CREATED && deliveries.first({ webhookId, listEntryId, created_at: now() });
    if (!isRepeated) deliveries.insert({ webhookId, host: new URL(url).host, triggerType, listId, listEntryId });
  }
}

/** Columns that say when and by whom an entry was changed, or that have a trigger of their own. */
const unreported = ['updated_at', 'updated_by', 'comment_count'];

/** What a write to an entry means for somebody who keeps a copy of the list. */
function triggersOf(entry: StoredEntry, before?: StoredEntry): TriggerType[] {
  const wasThere = before && !before.deprecated_at;
  if (entry.deprecated_at) return wasThere ? [triggerTypes.ENTRY_DEPRECATED] : [];
  if (!wasThere) return [triggerTypes.ENTRY_CREATED];
  if (isMadeByThisRequest(entry.listId, entry.uuid)) return [];
  // a new first entry in a tree changes the paths of all others
  const changed = findChangedKeys(before, entry).filter((key) => !unreported.includes(key) && !key.endsWith('_path'));
  const isOfField = elementsOf(entry.listId).some(({ uuid }) => changed.some((key) => key.startsWith(uuid)));
  if (isOfField) return [triggerTypes.ENTRY_UPDATED, triggerTypes.ENTRIES_CHANGED_FOR_ELEMENT];
  // values of archived and deleted fields are not part of the entry
  return changed.some((key) => key.charAt(36) !== '_') ? [triggerTypes.ENTRY_UPDATED] : [];
}

// all changes of entries come by here, whoever makes them
entryWritten.listen((entry, before) => callWebhooks(entry.listId, entry.id, () => triggersOf(entry, before)));
entryDeleted.listen(({ id, listId }) => callWebhooks(listId, id, () => [triggerTypes.ENTRY_DEPRECATED]));
activityAdded.listen(({ type, listId, listEntryId }) => {
  if (listId && type === activityTypes.COMMENT) callWebhooks(listId, listEntryId, () => [triggerTypes.COMMENT_CREATED]);
});
consentEnded.listen((userId, clientId) => {
  for (const { id, listId, created_by } of webhooks.where({ clientId })) {
    if (created_by !== userId) continue;
    webhooks.remove(id);
    syncWebhooks(listId);
  }
});
