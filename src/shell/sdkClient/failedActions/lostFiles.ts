import { isEqual } from 'lodash-es';
import type { Injector } from '../../../framework/injectables';
import type { ActionPayload } from '../../../sdk/contracts';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { ToastRow } from '../../../ui/contracts';
import type { QueuedAction } from '../../contracts';

type Upload = QueuedAction<ActionPayload<'UPLOAD_FILE_FOR_LIST_ENTRY'>>;

const isLost = ({ action, error }: QueuedAction) =>
  action === 'UPLOAD_FILE_FOR_LIST_ENTRY' && error?.code === TavrinErrorCodes.NOT_FOUND.code;

/**
 * A field shows its failed uploads itself, but the entry may have been deleted, or given to somebody else. The user can then keep the files,
 * which the device may not have anywhere else. They stay in the queue until the user discards them.
 */
export function followLostFiles($injector: Injector) {
  const uniqueKey = 'tavrin-lost-files';
  const { instant } = $injector.get('$translate');
  const TavrinStore = $injector.get('TavrinStore');
  let shownUuids: string[] = [];

  const toRow = ({ uuid, payload: { file } }: Upload): ToastRow => ({
    title: '',
    text: file.name,
    buttons: [
      {
        text: instant('CONTROLS.FILES.DOWNLOAD'),
        onClick: () => $injector.get('TavrinFileService').downloadBlob({ blob: file, filename: file.name }),
      },
      { text: instant('BUTTONS.DISCARD'), onClick: () => $injector.get('discardAction')(uuid) },
    ],
  });

  async function show(queue: readonly QueuedAction[]) {
    const lost = queue.filter(isLost) as Upload[];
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
