import { isEmpty, isEqual, omit, omitBy, pick } from 'lodash-es';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { Stamp, Uuid } from '../../../shared/records';
import { areSettingsOvertaken } from '../../../shared/utils/entries/mergeChanges';
import { isTextKey, revertTexts } from '../../../shared/utils/entries/mergeEntryTexts';
import { mergeViewSettings } from '../../../shared/utils/entries/mergeViewSettings';
import { errorOf } from '../../../shared/utils/errorOf';
import { wait } from '../../../shared/utils/wait';
import type { ActionHandler, ActionObject, NewAction, OptimisticStateTools, OwnValues, ResourceHandler } from '../../types';
import { findRecord } from '../responses';
import type { OptimisticData } from './optimisticData';

type Values = Record<string, unknown>;

/** An undo is shown immediately. If the server takes longer than this, it is asked again before the undo is sent. */
const PATIENCE = 2000;

interface Dependencies extends Pick<OptimisticStateTools, 'inMemoryDb' | 'resourceHandlers' | 'tavrinFetch' | 'connectionChecker'> {
  optimisticData: Pick<OptimisticData, 'getData' | 'isResourceAffectedByOptimisticUpdates'>;
  getActionHandler(actionName: string): ActionHandler;
}

/** There is no route for a single view, so all views of the list, workspace or user are loaded. */
const urls: Record<string, string> = {
  LIST_ENTRY: 'lists/:listId/entries/:uuid',
  LIST: 'lists/:id',
  WORKSPACE: 'workspaces/:id',
  VIEW: 'users/me/lists/:listId/views',
  WORKSPACE_VIEW: 'workspaces/:workspaceId/views',
  USER_VIEW: 'users/me/views',
};

/** Keys of the same field, such as a text and its type, belong together. */
const fieldOf = (key: string) => key.split('_')[0];

/** The server stores empty values in another form than the page sends them. */
const orNull = (value: unknown) => (value === '' || (Array.isArray(value) && value.length === 0) ? null : (value ?? null));

/** Checks whether others have changed the values that an undo would overwrite. */
export function makeOvertakenCheck(dependencies: Dependencies) {
  const { inMemoryDb, resourceHandlers, tavrinFetch, connectionChecker, optimisticData, getActionHandler } = dependencies;

  /** The time at which each undo was last compared with the server's data. */
  const comparedAt = new Map<Uuid, number>();
  /** The version of the record that each undo was last compared with. */
  const versions = new Map<Uuid, string>();

  const getOverwritingValues = ({ action, identifiers, payload, formerValues }: NewAction) =>
    getActionHandler(action).getOverwritingValues(optimisticData.getData(), identifiers, payload, formerValues);
  const getOverwrittenKeys = (change: NewAction) => Object.keys(getOverwritingValues(change));

  async function askServer({ action, identifiers }: NewAction): Promise<Values | null> {
    const url = tavrinFetch.buildUrl(urls[getActionHandler(action).resource], identifiers);
    try {
      const found: Values | Values[] = await tavrinFetch.get(url);
      return Array.isArray(found) ? (found.find(({ uuid }) => uuid === identifiers.uuid) ?? null) : found;
    } catch (error) {
      if (errorOf(error)?.code === TavrinErrorCodes.NOT_FOUND.code) return null;
      throw error;
    }
  }

  /** Whether the server pushes every change of the record. It does so for lists, workspaces and views. */
  const isPushed = ({ action, identifiers: { listId = 0 } }: NewAction) =>
    getActionHandler(action).resource !== 'LIST_ENTRY' || inMemoryDb.isListAvailableOffline({ listId });

  /** `isCurrent` is true if the record includes all changes that others have made until now. */
  async function readRecord(change: NewAction): Promise<{ record: Values | null | undefined; isCurrent: boolean }> {
    const { identifiers } = change;
    const { resource } = getActionHandler(change.action);
    const isOnline = connectionChecker.isOnline();
    // The server may not have received the change that the user is undoing.
    const isWaiting = optimisticData.isResourceAffectedByOptimisticUpdates({ resource, identifiers });
    // the stored record may be outdated, because nothing updates it
    if (isOnline && !isPushed(change) && !isWaiting) {
      try {
        const entry = await Promise.race([askServer(change), wait(PATIENCE)]);
        if (entry !== undefined) return { record: entry as Values | null, isCurrent: true };
      } catch (error) {
        // errors without a code do not come from the server
        if (errorOf(error)?.code) throw error;
      }
    }
    const handler: ResourceHandler = resourceHandlers[resource];
    return { record: handler.get(optimisticData.getData(), identifiers) as Values | undefined, isCurrent: isOnline && isPushed(change) };
  }

  /**
   * The server merges settings with the changes of others. But if both users have changed the same setting, the undo would overwrite
   * it.
   */
  function leaveOutSettings<Change extends NewAction>(change: Change, own: OwnValues, record: Values): Change {
    const undone = (change.payload as Values | undefined)?.settings as Values | undefined;
    if (!undone || !own.written.settings) return change;
    // Views are sent with all settings, lists and workspaces only with the changed ones.
    const isWhole = getActionHandler(change.action).resource.endsWith('VIEW');
    const [written, present] = [own.written.settings, record.settings ?? {}].map(
      (settings) => (isWhole ? settings : pick(settings, Object.keys(undone))) as Values,
    );
    if (!areSettingsOvertaken(written, undone, present)) return change;
    const { settings } = mergeViewSettings(written, present, undone, 'withMine');
    if (isEqual(settings, present)) return { ...change, payload: omit(change.payload as Values, 'settings') };
    return {
      ...change,
      payload: { ...(change.payload as Values), settings },
      // the texts in them are based on the record, so a later comparison must not add the words of others again
      ownValues: { ...own, written: { ...own.written, settings: present } },
      ...(change.formerValues?.settings ? { formerValues: { ...change.formerValues, settings: present } } : {}),
    };
  }

  function leaveOut<Change extends NewAction>(given: Change, givenOwn: OwnValues, record: Values): Change | null {
    const change = leaveOutSettings(given, givenOwn, record);
    const own = change === given ? givenOwn : (change.ownValues ?? givenOwn);
    if (change !== given && isEmpty(change.payload)) return null;
    const isStill = (values: Values, key: string) => key in values && isEqual(orNull(record[key]), orNull(values[key]));
    const changed = getOverwrittenKeys(change).filter((key) => !isStill(own.saved, key) && !isStill(own.written, key));
    if (changed.length === 0) return change;
    const reverted = revertTexts(own.written, change.payload as Values, record, changed);
    const overtaken = changed.filter((key) => !(key in reverted));
    const fields = new Set(overtaken.map(fieldOf));
    const payload = omitBy({ ...(change.payload as Values), ...reverted }, (_value, key) => fields.has(fieldOf(key)));
    const isDivisible = overtaken.every((key) => key in (change.payload as Values));
    if (!isDivisible || isEmpty(payload)) return null;
    if (isEmpty(reverted)) return { ...change, payload };
    // these texts are based on the record, so a later comparison must not add the words of others again
    const bases = pick(record, Object.keys(reverted));
    return { ...change, payload, ownValues: { saved: omit(own.saved, Object.keys(bases)), written: { ...own.written, ...bases } } };
  }

  return {
    /**
     * `change` reverts `action`, or a part of it. Without a response, only the values that the user wrote are known. The response to a
     * repeated request contains the record as it is now, so it does not show what the user wrote.
     */
    findOwnValues(change: NewAction, action: NewAction, response?: unknown, { isRepeated = false } = {}): OwnValues | undefined {
      const keys = getOverwrittenKeys(change);
      const settings = (action.payload as Values | undefined)?.settings;
      if ((change.payload as Values | undefined)?.settings) keys.push('settings');
      if (keys.length === 0) return undefined;
      const isSameRecord = isEqual(change.identifiers, action.identifiers);
      const values = isSameRecord
        ? { ...getOverwritingValues({ ...action, formerValues: undefined }), settings }
        : change.ownValues?.written;
      const written = pick(values, keys);
      // texts that the server has merged contain the words of others, which the undo must not remove
      const isMerged = (key: string) => isTextKey(key.replace(/Type$/, '')) && key in (action.formerValues ?? {});
      const savedKeys = keys.filter((key) => !isMerged(key) && !(isRepeated && key in written));
      const saved = pick(findRecord(response, change.identifiers), savedKeys);
      return isEmpty(saved) && isEmpty(written) ? undefined : { saved, written };
    },

    /** Returns the change without fields that others have set since, or null if nothing remains. */
    async withoutOvertaken<Change extends NewAction & { uuid: Uuid }>(change: Change, own: OwnValues | undefined): Promise<Change | null> {
      if (!own) return change;
      const { record, isCurrent } = await readRecord(change);
      const free = record ? leaveOut(change, own, record) : change;
      if (isCurrent) comparedAt.set(change.uuid, Date.now());
      // the connection may be lost, which the SDK notices with a delay
      return free && { ownValues: own, ...free };
    },

    /** Does the same for an undo that is about to be sent. `wasRefused` is set if the server has refused its last attempt. */
    async withoutOvertakenMeanwhile(action: ActionObject, own: OwnValues, wasRefused: boolean): Promise<ActionObject | null> {
      const wasJustCompared = Date.now() - (comparedAt.get(action.uuid) ?? 0) < PATIENCE;
      comparedAt.delete(action.uuid);
      const refusedVersion = wasRefused && versions.get(action.uuid);
      versions.delete(action.uuid);
      if (wasJustCompared) {
        const handler: ResourceHandler = resourceHandlers[getActionHandler(action.action).resource];
        const held = handler.get(inMemoryDb.getData(), action.identifiers) as (Values & { updated_at: Stamp }) | undefined;
        if (!held?.updated_at || !isPushed(action)) return action;
        // a change by another user may not have arrived yet
        versions.set(action.uuid, held.updated_at);
        return leaveOut(action, own, held);
      }
      const record = await askServer(action);
      if (!record) return action;
      // If the record is still the same, the server had another reason. It names that one only if the undo has no condition.
      if (record.updated_at !== refusedVersion) versions.set(action.uuid, record.updated_at as Stamp);
      const free = leaveOut(action, own, record);
      // publish the values that remain instead
      if (free !== action) {
        await inMemoryDb.update(getActionHandler(action.action).resource, action.identifiers, record, { evenIfNotStored: true });
      }
      return free;
    },

    /** Adds the version of the record that the undo applies to. If the server refuses it, the undo has to be compared again. */
    withVersion(action: ActionObject): ActionObject {
      const unchangedSince = versions.get(action.uuid);
      return unchangedSince ? { ...action, unchangedSince } : action;
    },
  };
}

export type OvertakenCheck = ReturnType<typeof makeOvertakenCheck>;
