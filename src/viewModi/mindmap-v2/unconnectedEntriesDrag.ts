/*
 * Configures how rows are dragged out of the dialog and dropped on the map. During a drag its
 * state is kept as classes on the body and on the dropzone under the pointer, and both are removed
 * when the drag or the scope ends. A drop is passed on to the caller as two ids. On phones the
 * dialog is also handed to `getOutOfTheWay`.
 */
import { onScopeEnd } from '../../binding/screen';
import type { ListEntriesDndConfig } from '../../entries/contracts';
import type { Injector } from '../../framework/injectables';
import type { Uuid } from '../../shared/records';
import { getOutOfTheWay } from './getOutOfTheWay';

/**
 * The strings of these four constants also occur in unconnectedEntriesDialog.ts, so a rename has
 * to cover both.
 */
const dropzone = '.tavrin-mindmap-view-v2__dropzone';
const overClass = 'tavrin-mindmap-view-v2__dropzone--over';
const inProgressClass = 'tavrin-mindmap-view-unconnected-entries-drag-and-drop-in-progress';
const windowClass = 'tavrin-mindmap-view-unconnected-entries-dialog-window-v2';

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  dialog: { element: JQLite; close(): void };
  canvas: JQLite;
  mayDrag(): boolean;
  /** Without a parent for a drop on the root. */
  drop(uuid: Uuid | undefined, parentUuid: Uuid | null): void;
}

/**
 * Clears former marks first, so at most one dropzone is marked. Without a container it only
 * clears.
 */
function markDropzone(container?: Element) {
  for (const marked of document.querySelectorAll(`.${overClass}`)) marked.classList.remove(overClass);
  container?.classList.add(overClass);
}

/** Rows of the dialog are dragged onto a node or the root. */
export function makeUnconnectedEntriesDrag({ $injector, scope, dialog, canvas, mayDrag, drop }: Options): ListEntriesDndConfig {
  function cleanUp() {
    markDropzone();
    document.body.classList.remove(inProgressClass);
  }
  // The body outlives the dialog, so the class must also go if the scope ends in the middle of a
  // drag.
  onScopeEnd(scope, cleanUp);
  return {
    containerSelector: `${dropzone}, .tavrin-mindmap-view-unconnected-entries .virtual-scroller-canvas`,
    listEntryElementSelector: `[${$injector.get('VirtualScroller').ATTRIBUTES.index}][list-entry-uuid]`,
    dragConfig: {
      direction: 'vertical',
      // The row belongs to the virtual scroller, which removes it when the store reports the change.
      copy: true,
      // The dropzones are containers too, and this check keeps their contents from being dragged.
      moves: (item: Element) => mayDrag() && dialog.element[0].contains(item),
      // Refuses the dialog's own scroller, which is a container only so that rows can leave it.
      accepts: (_item: Element, target: Element) => target.matches(dropzone),
    },
    onDragInstanceReady({ dragInstance }) {
      dragInstance.on('drag', () => document.body.classList.add(inProgressClass));
      dragInstance.on('over', (_item: Element, container: Element) => markDropzone(container));
      dragInstance.on('out', () => markDropzone());
      dragInstance.on('dragend', cleanUp);
      if (!$injector.get('tavrinIsOnMobilePhone')) return;
      getOutOfTheWay({
        $injector,
        scope,
        drake: dragInstance,
        element: dialog.element,
        dialogClass: 'tavrin-mindmap-view-unconnected-entries-dialog-v2',
        windowClass,
        awayClass: `${windowClass}--get-out-of-the-way`,
        canvas,
        close: () => dialog.close(),
      });
    },
    drop({ listEntryIdentifier, listEntryElement, targetElement }) {
      listEntryElement.remove();
      drop(listEntryIdentifier, targetElement.getAttribute('list-entry-uuid'));
    },
  };
}
