import { isEqual } from 'lodash-es';
import { labelled } from '../../../binding/utils/labelled';
import type { Injector } from '../../../framework/injectables';
import type { ActionPayload } from '../../../sdk/contracts';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import { shorten } from '../../../shared/utils/text';
import type { ToastRow } from '../../../ui/contracts';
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
  const uniqueKey = 'tavrin-lost-files';
  const { instant } = $injector.get('$translate');
  const TavrinStore = $injector.get('TavrinStore');
  let shownUuids: string[] = [];

  function toRow(change: QueuedAction): ToastRow {
    const files = getLostFiles(change);
    const { message } = change.payload as Partial<Comment>;
    const download = instant('CONTROLS.FILES.DOWNLOAD');
    return {
      title: '',
      text: [message, ...files.map(({ name }) => name)].filter(Boolean).join('\n'),
      buttons: [
        ...(message
          ? [{ text: instant('BUTTONS.COPY_TO_CLIPBOARD'), onClick: () => $injector.get('utils').copyToClipboardWithToast(message) }]
          : []),
        ...files.map((file) => ({
          text: files.length > 1 ? labelled(download, shorten(file.name, 25)) : download,
          onClick: () => $injector.get('TavrinFileService').downloadBlob({ blob: file, filename: file.name }),
        })),
        { text: instant('BUTTONS.DISCARD'), onClick: () => $injector.get('discardAction')(change.uuid) },
      ],
    };
  }

  async function show(queue: readonly QueuedAction[]) {
    const lost = queue.filter((change) => getLostFiles(change).length > 0);
    const uuids = lost.map(({ uuid }) => uuid);
    if (isEqual(uuids, shownUuids)) return;
    shownUuids = uuids;
    // after a reload, the queue is known before the texts have loaded
    await $injector.get('TavrinLanguageService').isReady();
    if (uuids !== shownUuids) return;
    const ToastService = $injector.get('ToastService');
    const shown = ToastService.toasts$.getValue().find((toast) => toast.uniqueKey === uniqueKey);
    const rows = lost.map(toRow);
    if (rows.length === 0) shown?.dismiss();
    else if (shown) shown.update({ rows });
    else
      ToastService.create({
        type: ToastService.WARNING,
        title: instant('LOST_TEXTS'),
        uniqueKey,
        rows,
        waitsForTyping: true,
        onClick: false,
      });
  }

  const follow = (queue: readonly QueuedAction[]) =>
    void show(queue).catch((error) => console.error('The files that could not be saved are not shown.', error));
  follow(TavrinStore.getQueue());
  TavrinStore.onQueueChange(follow);
}
