/*
 * Keeps a single toast in step with the list of lost files. Each call turns the whole list into
 * rows and then creates, updates or dismisses the toast that carries the fixed key. Nothing is
 * remembered between calls, so callers have to pass the complete list each time and not only what
 * is new.
 */
import { labelled } from '../../../../binding/utils/labelled';
import type { Injector } from '../../../../framework/injectables';
import type { Uuid } from '../../../../shared/records';
import { shorten } from '../../../../shared/utils/text';
import type { ToastRow } from '../../../../ui/contracts';

interface LostFiles {
  /** The queued change that they belong to. */
  uuid: Uuid;
  /** The text of their comment. */
  message?: string;
  files: readonly File[];
}

/** Shows the files in one message, or closes it if there are none. */
export function showLostFiles($injector: Injector, lost: readonly LostFiles[]) {
  const uniqueKey = 'tavrin-lost-files';
  const { instant } = $injector.get('$translate');

  function toRow({ uuid, message, files }: LostFiles): ToastRow {
    const download = instant('CONTROLS.FILES.DOWNLOAD');
    // A change with a comment and two files gets four buttons: copy, two downloads and discard.
    // The downloads carry file names only if there are several, since a single one cannot be
    // confused.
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
        { text: instant('BUTTONS.DISCARD'), onClick: () => $injector.get('discardAction')(uuid) },
      ],
    };
  }

  const ToastService = $injector.get('ToastService');
  const shown = ToastService.toasts$.getValue().find((toast) => toast.uniqueKey === uniqueKey);
  const rows = lost.map(toRow);
  // With no rows and no open toast, nothing happens.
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
