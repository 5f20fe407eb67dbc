/*
 * Provides two dialogs that take one file for a block: one uploads it, the other converts a
 * document to Markdown. Both share `fileDialog`, which holds the state and the result, and differ
 * in the `take` function that does the work. The caller's promise settles when the dialog closes.
 */
import { ObservableValue } from '../../../binding/observableValue';
import { expose } from '../../../binding/screen';
import { type Injector, inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { FileRecord, ListEntry } from '../../../shared/records';
import { uploadFiles } from '../editor/paste';

/** Lets the user select a file, and closes with the result of `take`. If that fails, the user can select another file. */
const fileDialog = <Result>(kind: 'UPLOAD' | 'WORD', take: ($injector: Injector, listEntry: ListEntry, file: File) => Promise<Result>) =>
  inject(
    ['$injector', '$translate', 'TavrinUiDialogService'],
    ($injector, $translate, TavrinUiDialogService) =>
      ({ listEntry }: { listEntry: ListEntry }) =>
        TavrinUiDialogService.createDialog<Result>({
          title: $translate.instant(kind === 'WORD' ? 'IMPORT_WORD_FILE' : 'FILES.UPLOAD.FILE_UPLOAD'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.quillory.dialogs/file-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const state$ = ObservableValue<'idle' | 'running' | 'failed'>('idle');
            let result: Result | undefined;
            // An undefined result means that the user closed the dialog before a file was taken,
            // and rejects. `take` therefore has to resolve with a defined value for its success to
            // be reported.
            $dialog.setCloseHandler(({ resolve, reject }) => (result === undefined ? reject() : resolve(result)));
            expose($scope, {
              state$,
              isDocument: kind === 'WORD',
              failure: $translate.instant(`OUTLINE.FILE_DIALOG.${kind}_FAILED`),
              async onFilesSelected([file]: File[]) {
                // An empty selection is ignored, as is a second file while the first is being
                // processed. After a failure a new selection is accepted.
                if (!file || state$.getValue() === 'running') return;
                state$.setValue('running');
                try {
                  // The result has to be stored before `submit`, because the close handler reads
                  // it.
                  result = await take($injector, listEntry, file);
                  $dialog.submit();
                } catch (error) {
                  console.warn('The file could not be taken into the block.', error);
                  state$.setValue('failed');
                }
              },
            });
          }),
        }),
  );

/**
 * Only one file is passed in, so the last record is the one that belongs to it.
 */
const upload = async ($injector: Injector, listEntry: ListEntry, file: File) =>
  (await uploadFiles($injector, listEntry, [file])).at(-1) as FileRecord;

/** Saves the images of the document as files of the block. */
async function importDocument($injector: Injector, listEntry: ListEntry, file: File): Promise<string> {
  const { value } = await $injector.get('TavrinWordService').convertToMarkdown({ arrayBuffer: await file.arrayBuffer() });
  // Images go through the same upload as single files, and so end up at the block that receives
  // the text. If one of these uploads rejects and the service passes that on, the whole import
  // counts as failed.
  const uploadFile = (image: File) => upload($injector, listEntry, image);
  return $injector.get('MarkdownService').uploadAndReplaceInlinedImages({ text: value.trim(), uploadFile });
}

lazyModule('tavrin.quillory.dialogs')
  .factory('QuilloryFileUploadDialog', fileDialog('UPLOAD', upload))
  .factory('QuilloryWordImportDialog', fileDialog('WORD', importDocument));
