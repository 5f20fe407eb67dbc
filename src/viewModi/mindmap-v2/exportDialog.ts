import { expose } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { renderToDataUrl } from './exportImage';
import type { MapState } from './mapState';
import { filterTree } from './mapTree';

/** Shows an image of the map, without nodes hidden by a filter or a collapsed node, and offers it for download. */
export function MindmapViewExportDialog($injector: Injector, map: MapState) {
  const CollectionService = $injector.get('CollectionService');
  const { name } = map.list$.getValue();
  const titles = new Map(map.entries.list().map(({ uuid, displayString }) => [uuid, displayString]));
  const { dataUrl, scale } = renderToDataUrl({
    name,
    tree: filterTree(map.tree$.getValue(), map.matchesFilter),
    collapsed: map.collapsed$.getValue(),
    positions: map.layout.nodePositions$.getValue(),
    colors: map.layout.branchColors$.getValue(),
    titleOf: ({ uuid, id }) =>
      CollectionService.getDisplayStringContainer(titles.get(uuid), id, { escapeHtmlAndAngular: false }).displayString,
    maxArea: ($injector.get('tavrinIsOnMobile') ? 4096 : 8192) ** 2,
  });

  return $injector.get('TavrinUiDialogService').createDialog({
    templateUrl: '/lazy-modules/tavrin.viewModi.mindmap-v2/mindmap-view-export-dialog',
    dialogClassNames: ['tavrin-ui-dialog--extra-large'],
    isForm: false,
    controller: inject(['$element', '$scope'], ($element, $scope) => {
      expose($scope, {
        dataUrl,
        percent: scale < 1 ? Math.floor(scale * 100) : null,
        exportImgLoaded() {
          // Set here, because bindings reject data URLs as link targets.
          $element.find('#tavrin-mindmap-export-dialog__download-button').attr({ href: dataUrl, download: `${name}.png` });
          const [pane] = $element.find('#tavrin-mindmap-export-dialog__image-scrollpane');
          pane.scrollTo((pane.scrollWidth - pane.clientWidth) / 2, (pane.scrollHeight - pane.clientHeight) / 2);
        },
      });
    }),
  });
}
