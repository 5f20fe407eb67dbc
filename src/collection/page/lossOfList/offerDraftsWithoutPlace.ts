import { groupBy, isEqual } from 'lodash-es';
import { hasRight } from '../../../binding/followRight';
import { offerDrafts } from '../../../binding/texts/offerDrafts';
import { findPlaceName } from '../../../binding/texts/placeName';
import type { Injector } from '../../../framework/injectables';
import { isIpAddressRefused, TavrinErrorCodes } from '../../../shared/errorCodes';
import type { List } from '../../../shared/records';
import { path } from '../../../shared/urls';
import { errorOf } from '../../../shared/utils/errorOf';
import { newCommentPart, type TextPlace } from '../../../shared/utils/texts/textPlace';

const { FORBIDDEN, LIST_IS_DEPRECATED, NOT_FOUND } = TavrinErrorCodes;
/** Without a connection, from a refused IP address, or if the server has failed, nothing is known about the place. */
const isRefusal = (error: unknown) =>
  [FORBIDDEN, LIST_IS_DEPRECATED, NOT_FOUND].some(({ code }) => errorOf(error)?.code === code) && !isIpAddressRefused(errorOf(error));

const isGone = (loading: PromiseLike<{ deprecated_at?: unknown }>) =>
  loading.then(({ deprecated_at }) => Boolean(deprecated_at), isRefusal);

/**
 * Whether the user can no longer save a text, because its entry, view or comment is gone, or the part that it belongs to, or because the right to
 * change entries has ended.
 */
async function isLost($injector: Injector, { id: listId, workspaceId }: List, { uuid, part, isNew }: TextPlace): Promise<boolean> {
  if (!uuid) return false;
  const isNewComment = part === newCommentPart;
  const TavrinStore = $injector.get('TavrinStore');
  if (part === 'message') return isGone($injector.get('TavrinRest').get(path`lists/${listId}/activities/${uuid}`));
  const views = await TavrinStore.listViews({ listId }).load();
  if (views.some((view) => view.uuid === uuid)) return false;
  try {
    const { deprecated_at, isMoved, checklists } = await TavrinStore.entry({ listId, uuid }).load();
    // an archived entry can still be commented on, unless it is in another list now
    if (deprecated_at || isNew) return Boolean(deprecated_at) && (!isNewComment || Boolean(isMoved));
    const parts = [...(checklists ?? []), ...(await TavrinStore.elements({ listId }).load())];
    if (!parts.some((existing) => part.startsWith(existing.uuid))) return true;
    return !(await hasRight(TavrinStore, { listId, workspaceId }, 'updateListEntries'));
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
  const places = $injector
    .get('TextDrafts')
    .getKeys()
    .filter((key) => typeof key !== 'string');
  // until the first synchronization has ended, the offline copies may contain what others have removed since the last visit
  const stop = $injector.get('TavrinStore').onSyncStatusChanged(({ inProgress, todo }) => {
    if (inProgress || todo.length > 0) return;
    stop();
    offerLost($injector, places).catch(console.info);
  });
  await offerLost($injector, places);
}

async function offerLost($injector: Injector, places: readonly TextPlace[]) {
  await whenSent($injector);
  const userId = $injector.get('AuthenticationService').getCurrentUserId();
  const lost: { place: TextPlace; name: string }[] = [];
  for (const ofList of Object.values(groupBy(places, 'listId'))) {
    const list = $injector.get('ListModelService').getList(ofList[0].listId!) as PromiseLike<List>;
    const isListGone = await isGone(list);
    for (const place of ofList) {
      if (isListGone || (await isLost($injector, await list, place))) lost.push({ place, name: await findPlaceName($injector, place) });
    }
  }
  // another user may have signed in
  if ($injector.get('AuthenticationService').getCurrentUserId() !== userId) return;
  for (const { place, name } of lost) offerDrafts($injector, (other) => isEqual(other, place), name, place.uuid);
}
