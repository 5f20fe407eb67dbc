import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followResource, loadResource, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ActionPayload } from '../../sdk/contracts';
import type { FileRecord, ListEntry } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import type { QueuedAction } from '../../shell/contracts';
import type { ChosenFile } from '../../ui/contracts';
import { getUploadErrorText } from '../uploadErrorText';

type Upload = QueuedAction<ActionPayload<'UPLOAD_FILE_FOR_LIST_ENTRY'>>;

/** Selects one of an entry's files, or uploads a new one. */
lazyModule('tavrin.dialogs').factory(
  'RichTextChooseFileDialog',
  inject(
    ['$filter', '$translate', 'TavrinFileService', 'TavrinFileUploadService', 'TavrinStore', 'TavrinUiDialogService', 'discardAction'],
    ($filter, $translate, TavrinFileService, TavrinFileUploadService, TavrinStore, TavrinUiDialogService, discardAction) =>
      ({ list, listEntry }) =>
        TavrinUiDialogService.createDialog<FileRecord>({
          title: $translate.instant('QUOTAS.FILES'),
          templateUrl: '/lazy-modules/tavrin.dialogs/rich-text-add-file-dialog',
          isForm: false,
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const identifiers = { uuid: listEntry.uuid, listId: list.id };
            const entry$ = followResource($scope, TavrinStore.entry(identifiers), listEntry);
            const elementsModel = TavrinStore.elements({ listId: list.id });
            const { value$: elements$, hasFailed$, reload } = loadResource($scope, elementsModel, () => elementsModel.load());
            const fileElements$ = computed($scope, [elements$], (elements) =>
              (elements ?? []).filter((element) => getElementCategoryName(element, TavrinStore.getEcMap()) === 'Files'),
            );
            const files$ = computed($scope, [entry$, fileElements$], (entry, elements) =>
              elements.flatMap((element) => getEntryValue(entry, element, 'filesData') ?? []),
            );

            const queuedActions$ = ObservableValue<Upload[]>([]);
            function readQueue() {
              const uploads = TavrinStore.getQueuedActionsFor({
                resource: 'LIST_ENTRY',
                identifiers,
                action: 'UPLOAD_FILE_FOR_LIST_ENTRY',
              });
              queuedActions$.setValue(
                uploads.filter(({ payload }) => fileElements$.getValue().some(({ uuid }) => uuid === payload.elementUUID)),
              );
            }
            onScopeEnd($scope, TavrinStore.onQueueChange(readQueue), fileElements$.stream(readQueue));

            let chosen: FileRecord | undefined;
            function choose(file: FileRecord | undefined) {
              chosen = file;
              if (file) $dialog.submit();
            }
            $dialog.setCloseHandler(({ isSubmit, resolve, reject }) => (isSubmit && chosen ? resolve(chosen) : reject()));

            expose($scope, {
              files$,
              fileElements$,
              queuedActions$,
              hasFailed$,
              reload,
              choose,
              isEmpty$: computed(
                $scope,
                [elements$, files$, queuedActions$],
                (elements, files, uploads) => Boolean(elements) && files.length + uploads.length === 0,
              ),
              getIconForFile: TavrinFileService.getIconForFile,
              getFileInfoString: TavrinFileService.getFileInfoString,
              hasThumbnail: (file: FileRecord) => TavrinFileService.canBeShownAsImage(file) && TavrinFileService.hasThumbnail(file),
              getUploadStatus({ payload: { file }, error }: Upload) {
                const status = error ? getUploadErrorText($translate, error) : $translate.instant('FILES.UPLOAD.UPLOADING_FILE');
                return file.size > 0 ? `${$filter<(size: number) => string>('filesize')(file.size)} · ${status}` : status;
              },
              retryAction: ({ uuid, error }: Upload) => error && TavrinStore.retryAction({ uuid }),
              dropAction: ({ uuid }: Upload) => discardAction(uuid),

              async upload(files: readonly ChosenFile[]) {
                const [element] = fileElements$.getValue();
                if (!element) return;
                const uploading = TavrinFileUploadService.uploadFilesForEntry({
                  listId: list.id,
                  elementUUID: element.uuid,
                  entryUUID: listEntry.uuid,
                  files,
                });
                // A failed upload stays in the queue, and its row shows the error.
                const entry: ListEntry | undefined = await uploading.catch(() => undefined);
                if (files.length === 1) choose(getEntryValue(entry, element, 'filesData')?.at(-1));
              },
            });
          }),
        }),
  ),
);
