import { onScopeEnd } from '../../binding/screen';
import type { ListEntriesDndConfig } from '../../entries/contracts';
import type { Injector } from '../../framework/injectables';
import type { Uuid } from '../../shared/records';
import type { Drake } from '../../ui/contracts';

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

function markDropzone(container?: Element) {
  for (const marked of document.querySelectorAll(`.${overClass}`)) marked.classList.remove(overClass);
  container?.classList.add(overClass);
}

/** On a phone the dialog covers the map: it leaves when a row reaches the top edge, and returns when it reaches the bottom. */
function getOutOfTheWay(drake: Drake, { $injector, scope, dialog, canvas }: Options) {
  const { events } = $injector.get('TavrinUiDragAndDropScrollInterface');
  let isAway = false;
  let wasDropped = false;
  /** A modal dialog makes the page inert, and no drop target is found in an inert page. */
  let coveredPage: HTMLElement | null = null;
  let stopFollowing = () => {};

  function setAway(shouldBeAway: boolean) {
    if (shouldBeAway === isAway) return;
    isAway = shouldBeAway;
    dialog.element.closest(`.${windowClass}`).toggleClass(`${windowClass}--get-out-of-the-way`, isAway);
    if (coveredPage) coveredPage.inert = !isAway;
    canvas.trigger(isAway ? events.start : events.end);
  }

  drake.on('drag', () => {
    const height = dialog.element.closest('.tavrin-mindmap-view-unconnected-entries-dialog-v2').outerHeight() ?? 0;
    wasDropped = false;
    coveredPage = canvas[0].closest('[inert]');
    stopFollowing = $injector.get('TavrinGlobalEventService').clientY$.onChange((y) => {
      if (y !== undefined) setAway(isAway ? y <= height - 50 : y < 100);
    });
  });
  drake.on('drop', () => {
    wasDropped = true;
  });
  drake.on('dragend', () => {
    stopFollowing();
    if (!wasDropped) return setAway(false);
    canvas.trigger(events.end);
    dialog.close();
  });
  onScopeEnd(scope, () => stopFollowing());
}

/** Rows of the dialog are dragged onto a node or the root. */
export function makeUnconnectedEntriesDrag(options: Options): ListEntriesDndConfig {
  const { $injector, scope, dialog, mayDrag, drop } = options;
  function cleanUp() {
    markDropzone();
    document.body.classList.remove(inProgressClass);
  }
  onScopeEnd(scope, cleanUp);
  return {
    containerSelector: `${dropzone}, .tavrin-mindmap-view-unconnected-entries .virtual-scroller-canvas`,
    listEntryElementSelector: `[${$injector.get('VirtualScroller').ATTRIBUTES.index}][list-entry-uuid]`,
    dragConfig: {
      direction: 'vertical',
      // The row belongs to the virtual scroller, which removes it when the store reports the change.
      copy: true,
      moves: (item: Element) => mayDrag() && dialog.element[0].contains(item),
      accepts: (_item: Element, target: Element) => target.matches(dropzone),
    },
    onDragInstanceReady({ dragInstance }) {
      dragInstance.on('drag', () => document.body.classList.add(inProgressClass));
      dragInstance.on('over', (_item: Element, container: Element) => markDropzone(container));
      dragInstance.on('out', () => markDropzone());
      dragInstance.on('dragend', cleanUp);
      if ($injector.get('tavrinIsOnMobilePhone')) getOutOfTheWay(dragInstance, options);
    },
    drop({ listEntryIdentifier, listEntryElement, targetElement }) {
      listEntryElement.remove();
      drop(listEntryIdentifier, targetElement.getAttribute('list-entry-uuid'));
    },
  };
}
