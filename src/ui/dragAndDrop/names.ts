import { module } from '../../framework/modules';

/** Names by which other code finds the dragged element, and starts and stops automatic scrolling. */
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
