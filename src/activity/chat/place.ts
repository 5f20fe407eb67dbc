import { activityModes, activityTypes } from '../../shared/constants/activities';
import type { Activity } from '../../shared/records';
import type { TavrinStore } from '../../shell/contracts';
import type { ChatInput } from '../contracts';

const { TYPE, FILTER } = activityTypes;

export const isComment = ({ type }: Activity) => type === TYPE.COMMENT;

export const matchesFilter = (activity: Activity, filter: number) =>
  filter === FILTER.NONE || (filter === FILTER.COMMENTS) === isComment(activity);

/** Returns the store model of the entry, list or workspace. Null for the user's feed. */
export function getPlaceModel(store: TavrinStore, { modus, listEntry$, list$, workspace$ }: ChatInput) {
  const [entry, list, workspace] = [listEntry$.getValue(), list$.getValue(), workspace$.getValue()];
  if (modus === activityModes.LIST_ENTRY && entry) return store.entry({ listId: entry.listId, uuid: entry.uuid });
  if (modus === activityModes.LIST && list) return store.list({ id: list.id });
  if (modus === activityModes.WORKSPACE && workspace) return store.workspace({ id: workspace.id });
  if (modus === activityModes.USER) return null;
  throw new Error(`Invalid activities mode: ${modus}`);
}

export function isInPlace(activity: Activity, { modus, listEntry$, list$, workspace$ }: ChatInput) {
  const entry = listEntry$.getValue();
  if (modus === activityModes.LIST_ENTRY) return activity.listId === entry?.listId && activity.listEntryUUID === entry.uuid;
  if (modus === activityModes.LIST) return activity.listId === list$.getValue()?.id;
  if (modus === activityModes.WORKSPACE) return activity.workspaceId === workspace$.getValue()?.id;
  return true;
}

/** Returns the queued actions that create a comment in exactly this place. */
export function getQueuedComments(store: TavrinStore, { modus, listEntry$, list$, workspace$ }: ChatInput) {
  return store.getQueue().filter(({ action, identifiers }) => {
    if (modus === activityModes.LIST_ENTRY) {
      const entry = listEntry$.getValue();
      return action === 'CREATE_LIST_ENTRY_COMMENT' && identifiers.listId === entry?.listId && identifiers.listEntryUuid === entry?.uuid;
    }
    if (modus === activityModes.LIST) return action === 'CREATE_LIST_COMMENT' && identifiers.listId === list$.getValue()?.id;
    return action === 'CREATE_WORKSPACE_COMMENT' && identifiers.workspaceId === workspace$.getValue()?.id;
  });
}

/** Loads the comments of this place that have not been sent yet, so they are missing from the server's pages. */
export async function loadQueuedComments(store: TavrinStore, place: ChatInput): Promise<Activity[]> {
  const queued = new Set(getQueuedComments(store, place).map(({ identifiers }) => identifiers.uuid));
  const model = getPlaceModel(store, place);
  if (!model || queued.size === 0) return [];
  try {
    const { activities } = await model.loadActivities({ skip: 0, limit: 100, filter: FILTER.COMMENTS, loadFromCache: true });
    return activities.filter(({ id, uuid }) => !id && queued.has(uuid));
  } catch (error) {
    // the queue dialog still lists them
    console.info('Queued comments could not be read.', error);
    return [];
  }
}

const translateIdHeads: Record<string, string> = {
  [activityModes.LIST_ENTRY]: 'ENTRY',
  [activityModes.LIST]: 'LIST',
  [activityModes.WORKSPACE]: 'WORKSPACE',
};

/** Texts omit what is obvious from the place of the feed. */
export const getTranslateIdHead = (mode: string) => `ACTIVITIES.${translateIdHeads[mode] ?? 'USER'}_ACTIVITIES.`;
