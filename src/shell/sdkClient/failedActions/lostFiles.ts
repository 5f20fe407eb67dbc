import { isEqual } from 'lodash-es';
import type { Injector } from '../../../framework/injectables';
import type { ActionPayload } from '../../../sdk/contracts';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { QueuedAction } from '../../contracts';

type Upload = ActionPayload<'UPLOAD_FILE_FOR_LIST_ENTRY'>;
type Comment = ActionPayload<'CREATE_LIST_ENTRY_COMMENT'>;

/** Whether a comment was refused because its conversation has been removed, for example with its entry. */
export const isLostComment = ({ action, error }: QueuedAction) =>
  /^CREATE_.*_COMMENT$/.test(action) && error?.code === TavrinErrorCodes.NOT_FOUND.code;

/** Returns the files of a refused change that has no place left to show them. */
export function getLostFiles(change: QueuedAction): readonly File[] {
  const { action, error, payload } = change;
  if (isLostComment(change)) return ((payload as Comment).enrichments ?? []).flatMap(({ fileBlob }) => fileBlob ?? []);
  const isLost = action === 'UPLOAD_FILE_FOR_LIST_ENTRY' && error?.code === TavrinErrorCodes.NOT_FOUND.code;
  return isLost ? [(payload as Upload).file] : [];
}

/**
 * Fields and conversations show their failed uploads themselves, but the entry may have been deleted, or given to somebody else. The user can then
 * keep the files, which the device may not have anywhere else, and the text of the comment. They stay in the queue until the user discards them.
 */
export function followLostFiles($injector: Injector) {
  const TavrinStore = $injector.get('TavrinStore');
  let shownUuids: string[] = [];

  async function show(queue: readonly QueuedAction[]) {
    const lost = queue.filter((change) => getLostFiles(change).length > 0);
    const uuids = lost.map(({ uuid }) => uuid);
    if (isEqual(uuids, shownUuids)) return;
    shownUuids = uuids;
    const { showLostFiles } = await import('./message/showLostFiles');
    // after a reload, the queue is known before the texts have loaded
    await $injector.get('TavrinLanguageService').isReady();
    if (uuids !== shownUuids) return;
    const toOffer = (change: QueuedAction) => ({
      uuid: change.uuid,
      message: (change.payload as Partial<Comment>).message,
      files: getLostFiles(change),
    });
    showLostFiles($injector, lost.map(toOffer));
  }

  const follow = (queue: readonly QueuedAction[]) =>
    void show(queue).catch((error) => {
      // the next change of the queue tries again
      shownUuids = [];
      console.error('The files that could not be saved are not shown.', error);
    });
  follow(TavrinStore.getQueue());
  TavrinStore.onQueueChange(follow);
}
