import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FileRecord } from '../../shared/records';
import { downloadFiles, fillListing, flattenListing, toFolder } from './fileArchive';

lazyModule('tavrin.dialogs').factory(
  'ExportFilesDialog',
  inject(
    ['$injector', '$translate', 'TavrinFileService', 'TavrinStore', 'TavrinUiDialogService', 'TavrinZipService', 'ToastService'],
    ($injector, $translate, TavrinFileService, TavrinStore, TavrinUiDialogService, TavrinZipService, ToastService) =>
      ({ listId, filter, includeDeprecatedEntries, includedFiles = {} }) =>
        TavrinUiDialogService.createDialog<Blob>({
          title: $translate.instant('EXPORT_FILES'),
          dialogClassNames: ['tavrin-ui-dialog--small'],
          isAction: true,
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-export-files-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const total$ = ObservableValue<number>(0);
            const done$ = ObservableValue<number>(0);
            const failedFiles$ = ObservableValue<FileRecord[]>([]);
            const archive$ = ObservableValue<Blob | null>(null);
            const tellFailure = startAttempt($injector, { textId: 'EXPORT_FILES_FAILED' });
            let isCancelled = false;

            function giveUp(tellReason: () => void) {
              if (isCancelled) return;
              tellReason();
              $dialog.cancel();
            }

            async function run() {
              const listing = await TavrinStore.list({ id: listId }).loadExportedListFiles({ filter, includeDeprecatedEntries });
              const files = flattenListing(listing);
              if (files.length === 0) {
                const message = $translate.instant('EXPORT_FILES_EMPTY');
                return giveUp(() => ToastService.create({ type: 'warning', message, showOkayButton: true }));
              }
              total$.setValue(files.length);
              const bytesById = await downloadFiles(files, {
                download: (file) => TavrinFileService.downloadFileAsArraybuffer({ file }),
                isCancelled: () => isCancelled,
                onFileDone(file, hasFailed) {
                  if (hasFailed) failedFiles$.setValue([...failedFiles$.getValue(), file]);
                  done$.setValue(done$.getValue() + 1);
                },
              });
              if (isCancelled) return;

              const entries = toFolder([[$translate.instant('QUOTAS.ENTRIES'), fillListing(listing, bytesById)]]);
              archive$.setValue(
                await TavrinZipService.zipAsync(
                  toFolder([...Object.entries(includedFiles), [$translate.instant('QUOTAS.FILES'), entries]]),
                ),
              );
              if (!isCancelled && failedFiles$.getValue().length === 0) $dialog.submit();
            }

            expose($scope, {
              failedFiles$,
              archive$,
              progressTitle$: computed($scope, [done$, total$], (number, total) => {
                if (total === 0) return `${$translate.instant('DOWNLOADING')}...`;
                return number === total
                  ? `${$translate.instant('COMPRESSING')}...`
                  : $translate.instant('DOWNLOADING_FILE', { number, total });
              }),
              percentage$: computed($scope, [done$, total$], (done, total) => (total === 0 ? 0 : Math.round((done / total) * 100))),
            });
            $dialog.setCloseHandler(({ isCancel, reasonToClose, resolve, reject }) => {
              if (reasonToClose === $dialog.reasonsToClose.clickOutside) return;
              const archive = archive$.getValue();
              if (isCancel) {
                isCancelled = true;
                reject();
              } else if (archive) resolve(archive);
            });
            onScopeEnd($scope, () => {
              isCancelled = true;
            });

            run().catch((error) => {
              console.error('The files could not be exported:', error);
              giveUp(() => tellFailure(error));
            });
          }),
        }),
  ),
);
