import { isEmpty, isEqual, omitBy, pick } from 'lodash-es';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { ActionHandler, Identifiers, NewAction, OptimisticStateTools } from '../../types';
import type { OptimisticData } from './optimisticData';

type Values = Record<string, unknown>;

/** What the user had left under the values that a change of his undo sets. */
export interface OwnValues {
  saved: Values;
  written: Values;
}

interface Dependencies extends Pick<OptimisticStateTools, 'inMemoryDb' | 'resourceHandlers' | 'tavrinFetch'> {
  optimisticData: Pick<OptimisticData, 'getData' | 'isResourceAffectedByOptimisticUpdates'>;
  getActionHandler(actionName: string): ActionHandler;
}

/** The keys of one field, such as a text and its type, belong together. */
const fieldOf = (key: string) => key.split('_')[0];

/** In the response to one change, or to a transaction. */
function findEntry(response: any, { listId, uuid }: Identifiers): Values | undefined {
  const entries = response?.entriesPerList ? response.entriesPerList[listId] : [response?.entry, ...(response?.entries ?? [])];
  return entries?.find((entry: Values | null | undefined) => entry?.uuid === uuid);
}

/** Tells whether others have changed since what an undo would write over. */
export function makeOvertakenCheck({ inMemoryDb, resourceHandlers, tavrinFetch, optimisticData, getActionHandler }: Dependencies) {
  const getOverwrittenKeys = ({ action, identifiers, payload, formerValues }: NewAction) =>
    getActionHandler(action).getOverwrittenKeys(optimisticData.getData(), identifiers, payload, formerValues);

  async function readEntry(identifiers: Identifiers): Promise<Values | null | undefined> {
    const { listId, uuid } = identifiers;
    // The server does not know yet what the user has undone a moment ago.
    const isWaiting = optimisticData.isResourceAffectedByOptimisticUpdates({ resource: 'LIST_ENTRY', identifiers });
    if (isWaiting || inMemoryDb.isListAvailableOffline({ listId }))
      return resourceHandlers.LIST_ENTRY.get(optimisticData.getData(), identifiers);
    // Otherwise nobody keeps what the last response said up to date.
    try {
      return await tavrinFetch.get(tavrinFetch.buildUrl('lists/:listAllId/entries/:entryAllId', { listAllId: listId, entryAllId: uuid }));
    } catch (error: any) {
      if (error?.code === TavrinErrorCodes.NOT_FOUND.code) return null;
      throw error;
    }
  }

  return {
    /** `change` is one that takes `action` back, or a part of it. */
    findOwnValues(change: NewAction, action: NewAction, response: unknown): OwnValues | undefined {
      const keys = getOverwrittenKeys(change);
      const saved = keys.length > 0 ? findEntry(response, change.identifiers) : undefined;
      if (!saved) return undefined;
      return { saved: pick(saved, keys), written: isEqual(change.identifiers, action.identifiers) ? pick(action.payload, keys) : {} };
    },

    /** The change without the fields that others have set since; null when nothing is left of it. */
    async withoutOvertaken<Change extends NewAction>(change: Change, own: OwnValues | undefined): Promise<Change | null> {
      const entry = own && (await readEntry(change.identifiers));
      if (!entry) return change;
      const isStill = (values: Values, key: string) => key in values && isEqual(entry[key] ?? null, values[key] ?? null);
      const overtaken = getOverwrittenKeys(change).filter((key) => !isStill(own.saved, key) && !isStill(own.written, key));
      if (overtaken.length === 0) return change;
      const fields = new Set(overtaken.map(fieldOf));
      const payload = omitBy(change.payload as Values, (_value, key) => fields.has(fieldOf(key)));
      const isDivisible = overtaken.every((key) => key in (change.payload as Values));
      return isDivisible && !isEmpty(payload) ? { ...change, payload } : null;
    },
  };
}

export type OvertakenCheck = ReturnType<typeof makeOvertakenCheck>;
