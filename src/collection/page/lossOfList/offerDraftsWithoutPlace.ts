import { groupBy } from 'lodash-es';
import { offerLostTexts } from '../../../binding/texts/lostTexts';
import { readTyped } from '../../../binding/texts/readTyped';
import type { Injector } from '../../../framework/injectables';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { List } from '../../../shared/records';
import { path } from '../../../shared/urls';
import { errorOf } from '../../../shared/utils/errorOf';
import { findPlaceOfDraft, namesNoList, type PlaceOfDraft } from './placeOfDraft';

const { FORBIDDEN, LIST_IS_DEPRECATED, NOT_FOUND } = TavrinErrorCodes;
/** Without a connection, or if the server has failed, nothing is known about the place. */
const isRefusal = (error: unknown) => [FORBIDDEN, LIST_IS_DEPRECATED, NOT_FOUND].some(({ code }) => errorOf(error)?.code === code);

const isGone = (loading: PromiseLike<{ deprecated_at?: unknown }>) =>
  loading.then(({ deprecated_at }) => Boolean(deprecated_at), isRefusal);

/** Whether the entry, view or comment no longer exists, or the part of an entry that the text belongs to. */
async function isPlaceGone($injector: Injector, { listId, uuid, part, isNewComment }: PlaceOfDraft): Promise<boolean> {
  if (!uuid) return false;
  const TavrinStore = $injector.get('TavrinStore');
  if (part === 'message') return isGone($injector.get('TavrinRest').get(path`lists/${listId}/activities/${uuid}`));
  const views = await TavrinStore.listViews({ listId }).load();
  if (views.some((view) => view.uuid === uuid)) return false;
  try {
    const { deprecated_at, isMoved, checklists } = await TavrinStore.entry({ listId, uuid }).load();
    // an archived entry can still be commented on, unless it is in another list now
    if (deprecated_at || !part) return Boolean(deprecated_at) && (!isNewComment || Boolean(isMoved));
    const parts = [...(checklists ?? []), ...(await TavrinStore.elements({ listId }).load())];
    return !parts.some((existing) => part.startsWith(existing.uuid));
  } catch (error) {
    return errorOf(error)?.code === NOT_FOUND.code;
  }
}

/** Entries that are still being sent are unknown to the server. */
function whenSent($injector: Injector): Promise<void> {
  const { getQueue, onQueueChange } = $injector.get('TavrinStore');
  if (getQueue().length === 0) return Promise.resolve();
  return new Promise((resolve) => {
    const stop = onQueueChange((queue) => {
      if (queue.length > 0) return;
      stop();
      resolve();
    });
  });
}

/**
 * Offers texts that were typed before the page was closed, if their list, entry or view was removed since, or the user has lost access.
 * There is no place left that would show the draft.
 */
export async function offerDraftsWithoutPlace($injector: Injector) {
  await whenSent($injector);
  const TextDrafts = $injector.get('TextDrafts');
  const userId = $injector.get('AuthenticationService').getCurrentUserId();
  const allKeys = TextDrafts.getKeys();
  const drafts = allKeys.flatMap((key) => {
    const place = findPlaceOfDraft(key);
    return place ? { key, place } : [];
  });
  const lost = allKeys.filter(namesNoList);
  for (const ofList of Object.values(groupBy(drafts, ({ place }) => place.listId))) {
    const isListGone = await isGone($injector.get('ListModelService').getList(ofList[0].place.listId) as PromiseLike<List>);
    for (const { key, place } of ofList) if (isListGone || (await isPlaceGone($injector, place))) lost.push(key);
  }
  // another user may have signed in
  if ($injector.get('AuthenticationService').getCurrentUserId() !== userId) return;
  for (const key of lost) {
    offerLostTexts($injector, '', readTyped(TextDrafts.get(key)));
    TextDrafts.remove(key);
  }
}
