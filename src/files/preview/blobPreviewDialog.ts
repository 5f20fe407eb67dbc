/*
 * Creates the dialog that previews a single blob, with its file details, a download and a
 * full-screen view in a new tab. The blob is fixed for the dialog's lifetime, so the observables
 * exposed to the template are filled once.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { previewWindowOptions, setDarkWindow } from './previewWindow';

lazyModule('tavrin.filePreviewDialog').factory(
  'TavrinUiBlobPreviewDialog',
  inject(
    ['$injector', 'TavrinFileService', 'TavrinUiDialogService', 'TavrinUrlService'],
    ($injector, files, TavrinUiDialogService, TavrinUrlService) =>
      ({ blob, blobName }) =>
        TavrinUiDialogService.createDialog({
          ...previewWindowOptions(),
          title: blobName,
          templateUrl: '/lazy-modules/tavrin.filePreviewDialog/tavrin-ui-blob-preview-dialog',
          controller: inject(['$element', '$scope'], ($element, $scope) => {
            setDarkWindow($scope, $injector, $element, files.mimetypeIs.image(blob.type));
            expose($scope, {
              blob$: ObservableValue(blob),
              title$: ObservableValue(blobName),
              filePreviewIsNotAvailable$: ObservableValue(!files.canPreviewFile({ mimetype: blob.type, fileName: blobName })),
              info: files.getFileBlobInfoString(blob),
              icon: files.getIconForFile({ mimetype: blob.type }),
              downloadBlob: () => files.downloadBlob({ blob, filename: blobName }),
              openBlobInFullScreen() {
                const url = files.createObjectURL(blob);
                // The new tab still needs the URL after this method returns, so it is released
                // when the dialog's scope ends. Each opening creates its own URL and its own
                // cleanup.
                onScopeEnd($scope, () => URL.revokeObjectURL(url));
                TavrinUrlService.openInNewTab(url);
              },
            });
          }),
        }),
  ),
);
