/*
 * Shows the files of a field along with its queued uploads, and lets the user add, rename, open,
 * delete and reorder them. The entry stores the ids in order and the records separately; both are
 * joined into one list, from which the shown files, the empty state and the drag model are
 * derived. Uploads come from the store's queue and disappear from view once their file is stored.
 * One flag for renaming in place is shared, and it blocks previews and dragging until `renameFile`
 * lowers it.
 */
import { isEqual } from 'lodash-es';
import { followToday } from '../../binding/dates/today';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ActionPayload } from '../../sdk/contracts';
import type { FileRecord, ListEntry } from '../../shared/records';
import type { QueuedAction } from '../../shell/contracts';
import type { ChosenFile, DialogHandle, DragAndDropConfiguration, InlineEditHandle } from '../../ui/contracts';
import { getUploadErrorText } from '../uploadErrorText';
import { type ControlLabel, controlDirective } from './valueControl';

interface Bindings extends ControlLabel {
  /** The dialog around the control. */
  dialog?: DialogHandle;
  /**
   * Considered once, while the control is set up. A field that becomes empty later does not open
   * the upload.
   */
  openFileUploadIfEmpty: boolean;
}

/** A file of the field, or a placeholder for one that no longer exists. */
type ShownFile = Partial<FileRecord> & Pick<FileRecord, 'id' | 'fileName'> & { INVALID_FILE?: true };

/**
 * A missing argument counts as invalid too, so the actions below can use this as their only guard.
 */
const isInvalidFile = (file: ShownFile | null | undefined): boolean => !file || file.INVALID_FILE === true;

/** Number of files that are shown at first. */
const limit = 10;
/**
 * The space is included. Each character is replaced by itself, so "a: b" becomes "a__b".
 */
const charactersNotInNames = /[$/<>:"\\|?* ]/g;

/** The files of a field. There is no edit mode, because every change is saved immediately. */
lazyModule('tavrin.controls.values').directive(
  'kelbroUiFiles',
  inject(
    [
      '$timeout',
      '$translate',
      'connectValueControl',
      'TavrinConfirmService',
      'TavrinFileService',
      'TavrinFileUploadService',
      'TavrinGlobalEventService',
      'TavrinInlineEditInterface',
      'TavrinStore',
      'TavrinUrlService',
      'tavrinIsOnMobile',
    ],
    (
      $timeout,
      $translate,
      connectValueControl,
      TavrinConfirmService,
      TavrinFileService,
      TavrinFileUploadService,
      TavrinGlobalEventService,
      TavrinInlineEditInterface,
      TavrinStore,
      TavrinUrlService,
      isOnMobile,
    ) =>
      controlDirective('/templates/shared/controls/files', (place) => {
        const control = connectValueControl<Bindings>(
          place,
          { handlesVertical: false, hasEditMode: false },
          { dialog: '?*', openFileUploadIfEmpty: '!*', showElementName: '!*', showElementIcon: '!*' },
        );
        const { listElement$, listEntry$, getStored, save } = control;

        // The stored ids decide which files appear and in what order; a record whose id is not
        // listed is ignored. An id without a record gets a placeholder that keeps the id, so it
        // can still be moved or removed and is not lost when a new order is saved.
        const files$ = computed(control, [listElement$, listEntry$], () => {
          const records: readonly ShownFile[] = getStored('filesData') ?? [];
          return ((getStored('files') ?? []) as readonly number[]).map(
            (id): ShownFile =>
              records.find((file) => file.id === id) ?? {
                id,
                fileName: $translate.instant('ERRORS.NOT_FOUND.NAME'),
                INVALID_FILE: true,
              },
          );
        });

        // Reads the entry at the time of the call, so an action started later applies to the entry
        // shown then.
        const entryModel = () => {
          const { listId, uuid }: ListEntry = listEntry$.getValue();
          return TavrinStore.entry({ listId, uuid });
        };

        /* ------------------------------------------------------------ uploads */

        const uploads$ = control.setupObservableValue<QueuedAction<ActionPayload<'UPLOAD_FILE_FOR_LIST_ENTRY'>>[]>((current$) => {
          const read = () => {
            const { listId, uuid } = listEntry$.getValue();
            const uploads = TavrinStore.getQueuedActionsFor({
              resource: 'LIST_ENTRY',
              identifiers: { uuid, listId },
              action: 'UPLOAD_FILE_FOR_LIST_ENTRY',
            });
            // The queue is requested for the whole entry, so uploads to its other fields have to
            // be left out here.
            current$.setValue(uploads.filter(({ payload }) => payload.elementUUID === listElement$.getValue().uuid));
          };
          read();
          return TavrinStore.onQueueChange(read);
        });
        // a file is stored shortly before its upload leaves the queue
        const queuedActions$ = computed(control, [files$, uploads$], (files, uploads) =>
          uploads.filter(({ payload }) => !files.some(({ uuid }) => uuid === payload.uuid)),
        );
        // A queued upload counts as content, so a field with no stored files yet is not treated as
        // empty while one is waiting.
        const isEmpty$ = computed(control, [files$, queuedActions$], (files, uploads) => files.length === 0 && !uploads?.length);

        function uploadFilesForEntry(files: readonly ChosenFile[]) {
          const { listId, uuid: entryUUID } = listEntry$.getValue();
          return TavrinFileUploadService.uploadFilesForEntry({ listId, elementUUID: listElement$.getValue().uuid, entryUUID, files });
        }

        /* ------------------------------------------------------------ file actions */

        const inlineEditInProgress$ = ObservableValue(false);

        function renameFile(file: ShownFile, name: string) {
          // Comes before the checks, so the edit also ends when the name is blank or unchanged.
          // Otherwise the flag would stay raised and keep blocking previews and dragging.
          inlineEditInProgress$.setValue(false);
          const fileName = name.trim().replace(charactersNotInNames, '_');
          // The comparison uses the cleaned name. Typing "plan.pdf " for "plan.pdf" therefore
          // changes nothing and sends nothing.
          if (isInvalidFile(file) || !fileName || fileName === file.fileName) return undefined;
          const elementUuid = listElement$.getValue().uuid;
          return TavrinStore.dispatch(entryModel().updateFile({ fileId: file.id, elementUuid, updateParams: { fileName } }));
        }

        function openFilePreview(file: ShownFile) {
          // A press during which the cursor moved, as in a drag, does not open the file, nor does
          // a click while a name is being edited.
          if (isInvalidFile(file) || TavrinGlobalEventService.didCursorMoveDuringLastClick() || inlineEditInProgress$.getValue()) return;
          if (!TavrinFileService.canBePreviewed(file)) {
            TavrinUrlService.openInNewTab(file.fileUrl!);
            return;
          }
          // Whether annotations are accepted is decided when the preview opens. An annotated file
          // takes the same way as a newly chosen one, and the preview is closed without waiting
          // for the upload.
          void TavrinFileService.openPreviewForElement({
            file: file as FileRecord,
            entry: listEntry$.getValue(),
            element: listElement$.getValue(),
            handleAnnotations: control.canEdit$.getValue()
              ? ({ file: annotated, filePreviewDialog }) => {
                  void uploadFilesForEntry([annotated]);
                  filePreviewDialog.cancel();
                }
              : undefined,
          });
        }

        async function deleteFile({ id: fileId, fileName }: ShownFile) {
          try {
            await TavrinConfirmService.confirmDelete({
              title: $translate.instant('CONTROLS.FILES.DELETE_CONFIRMATION_HEADING', { fileName }),
              text: $translate.instant('CONTROLS.FILES.DELETE_CONFIRMATION_TEXT'),
            });
          } catch {
            // A rejected confirmation means that nothing is deleted. The dispatch below is outside
            // the `try`, so its failure still reaches the caller.
            return;
          }
          await TavrinStore.dispatch(entryModel().deprecateFile({ fileId, elementUuid: listElement$.getValue().uuid }));
        }

        /* ------------------------------------------------------------ order */

        const applyLimit$ = ObservableValue(true);
        const dndScope = control.$new();
        // Contains the ids of all files, including missing ones and those hidden by the limit. A
        // drop saves this list as the field's whole value, so an id left out here would be removed
        // from the field.
        const filesDragAndDropModel$ = computed(control, [files$], (files) => files.map(({ id }) => id));
        const dragAndDrop: DragAndDropConfiguration = {
          name: 'tavrin-control-files-dnd',
          options: {
            direction: 'vertical',
            mirrorContainer: document.body,
            // Keeps rows in place while a name is being edited, so that selecting text with the
            // mouse does not start a drag.
            moves: () => !inlineEditInProgress$.getValue(),
          },
          on: {
            'drop-model'() {
              // Works on a copy, so the value being saved is not the array that later drags
              // rearrange. Dropping a file where it was leaves the order equal and saves nothing.
              const files = [...filesDragAndDropModel$.getValue()];
              if (!isEqual(files, getStored('files'))) void save({ files });
            },
          },
        };

        expose(control, {
          isOnMobile,
          files$,
          shownFiles$: computed(control, [files$, applyLimit$], (files, isLimited) => (isLimited ? files.slice(0, limit) : files)),
          applyLimit$,
          limit,
          queuedActions$,
          isEmpty$,
          inlineEditInProgress$,
          filesDragAndDropModel$,
          dragAndDrop,
          dndScope,
          isInvalidFile,

          uploadFilesForEntry,
          renameFile,
          openFilePreview,
          deleteFile,
          openFileLink: (file: ShownFile) => !isInvalidFile(file) && file.fileUrl && TavrinUrlService.openInNewTab(file.fileUrl),
          // Files from a provider are not downloaded; `openFileLink` can open them by their
          // address.
          downloadFile: (file: ShownFile) => !isInvalidFile(file) && !file.provider && TavrinFileService.downloadFile(file as FileRecord),
          /** Edits the name in place, after the menu has closed. */
          startInlineEdit(file: ShownFile) {
            // The row is searched for inside the timeout, when the page has been updated. If the
            // row or its editor is not there, nothing happens.
            $timeout(() => {
              const name = place.element.find(`[file-id="${file.id}"] [tavrin-inline-edit]`);
              (name.data(TavrinInlineEditInterface.data.api) as InlineEditHandle | undefined)?.start();
            });
          },

          // Works together with `dropAction`, which marks the event as handled. The handler for
          // dropping must therefore run first when one click reaches both. An upload without an
          // error is still waiting and cannot be retried.
          retryAction({ event, action }: { event: JQuery.Event; action: QueuedAction }) {
            if (!event.isDefaultPrevented() && action.error) void TavrinStore.retryAction({ uuid: action.uuid });
          },
          dropAction({ event, action }: { event: Event; action: QueuedAction }) {
            // the same click must not also retry the upload
            event.preventDefault();
            if (action.error) void TavrinStore.dropAction({ uuid: action.uuid });
          },
          getActionErrorText: (error: QueuedAction['error']) => getUploadErrorText($translate, error),

          getIconClassNamesForFile: TavrinFileService.getIconForFile,
          // Both conditions must hold before an image address is built; otherwise null is returned
          // and no background is set.
          getPreviewStyles: (file: ShownFile) =>
            TavrinFileService.canBeShownAsImage(file) && TavrinFileService.hasThumbnail(file)
              ? {
                  backgroundImage: `url("${TavrinFileService.imageUrl({ fileId: file.id, listId: file.listId ?? undefined, width: 44 })}")`,
                }
              : null,
          /** The information says "Today" or "Yesterday". */
          today$: followToday(control),
          getFileInfoString: (file: ShownFile) => (isInvalidFile(file) ? '' : TavrinFileService.getFileInfoString(file)),
        });

        // The click is put off until the current code has finished, because the add button may not
        // be drawn yet. Emptiness is checked now and not again at the time of the click; if there
        // is no button by then, nothing happens.
        if (control.openFileUploadIfEmpty && isEmpty$.getValue())
          setTimeout(() => place.element.find('.tavrin-control-files__add')[0]?.click());
        // Sent at the end of the setup, after the members have been exposed, so listeners on
        // parent scopes receive a control they can use.
        control.$emit('tavrin-details-view-file-control-rendered', control);
      }),
  ),
);
