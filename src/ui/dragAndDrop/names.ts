import { module } from '../../framework/modules';

/** Names by which other code finds what is dragged, and starts and ends the scrolling at the edges. */
module('tavrin.ui')
  .constant('TavrinUiDragAndDropInterface', {
    classes: {
      container: 'tavrin-ui-drag-and-drop',
      dragInProgress: 'tavrin-ui-drag-in-progress',
      mirrorContainer: 'tavrin-ui-drag-and-drop-mirror-container',
      mirror: 'gu-mirror',
    },
    attributes: { itemHandle: 'item-handle' },
    data: { scope: 'tavrinUiDragAndDropScope' },
    events: { namespace: 'tavrinUiDragAndDrop' },
  })
  .constant('TavrinUiDragAndDropScrollInterface', {
    name: 'tavrinUiDragAndDropScroll',
    events: {
      namespace: 'tavrinUiDragAndDropScroll',
      start: 'tavrin-ui-drag-and-drop-scroll-start',
      end: 'tavrin-ui-drag-and-drop-scroll-end',
    },
  });
