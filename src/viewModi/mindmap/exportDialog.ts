/*
 * Opens a dialog that shows an exported picture and offers it for download. The controller sets
 * the source of the image with a short delay; once the image has loaded, it fills in the download
 * link and centres the scroll pane.
 */
import { expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';

interface ExportedImage {
  /** A PNG as a data URL. */
  imageData: string;
  filename: string;
  isScaledDown: boolean;
}

export const MindmapViewExportDialog = ($injector: Injector, { imageData, filename, isScaledDown }: ExportedImage) =>
  $injector.get('TavrinUiDialogService').createDialog({
    title: $injector.get('$translate').instant('MINDMAP_VIEW.LEGACY.EXPORT'),
    templateUrl: '/lazy-modules/tavrin.viewModi.mindmap/mindmap-view-export-dialog',
    dialogClassNames: ['tavrin-mindmap-view-export-dialog'],
    isForm: false,
    controller: inject(['$element', '$scope'], ($element, $scope) => {
      const find = (name: string) => $element.find(`.tavrin-mindmap-export-dialog__${name}`);

      /** Scrolls to the middle of the image, where the root is. */
      function exportImgLoaded() {
        const [pane] = find('image-scrollpane');
        find('download-button').attr({ href: imageData, download: filename });
        // A picture 3000 px wide in a pane 800 px wide scrolls to (3000 - 800) / 2 = 1100. One
        // that fits gives 0.
        pane.scrollTo((pane.scrollWidth - pane.clientWidth) / 2, (pane.scrollHeight - pane.clientHeight) / 2);
      }
      // Wait until the dialog's elements are in the page.
      const timer = setTimeout(() => find('image').one('load', exportImgLoaded).attr('src', imageData));
      // A dialog that closes before the timer runs no longer starts loading the image.
      onScopeEnd($scope, () => clearTimeout(timer));
      expose($scope, { isScaledDown });
    }),
  });
