import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { Drake } from '../../ui/contracts';

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  drake: Drake;
  /** Any element of the dialog. */
  element: JQLite;
  dialogClass: string;
  windowClass: string;
  /** Added to the element of `windowClass` while the dialog is away. */
  awayClass: string;
  /** Scrolls at its edges while the dialog is away. */
  canvas: JQLite;
  close(): void;
}

/** On a phone the dialog covers the map, so it moves away when a dragged row reaches the top, and returns at the bottom. */
export function getOutOfTheWay({ $injector, scope, drake, element, canvas, ...dialog }: Options) {
  const { events } = $injector.get('TavrinUiDragAndDropScrollInterface');
  let height = 0;
  let isAway = false;
  let isScrolling = false;
  let wasDropped = false;
  /** The page behind a modal dialog is inert, and an inert page offers no drop targets. */
  let coveredPage: HTMLElement | null = null;
  let stopFollowing = () => {};

  function setAway(shouldBeAway: boolean) {
    if (shouldBeAway === isAway) return;
    isAway = shouldBeAway;
    element.closest(`.${dialog.windowClass}`).toggleClass(dialog.awayClass, isAway);
    if (coveredPage) coveredPage.inert = !isAway;
    if (!isAway) endScrolling();
  }
  function endScrolling() {
    isScrolling = false;
    canvas.trigger(events.end);
  }
  function follow(y: number) {
    setAway(isAway ? y <= height - 50 : y < 100);
    // Don't scroll while the finger is still above the map, or the map would scroll away before the user can aim.
    if (!isAway || isScrolling || y < canvas[0].getBoundingClientRect().top) return;
    isScrolling = true;
    canvas.trigger(events.start);
  }

  drake.on('drag', () => {
    height = element.closest(`.${dialog.dialogClass}`).outerHeight() ?? 0;
    wasDropped = false;
    coveredPage = canvas[0].closest('[inert]');
    stopFollowing = $injector.get('TavrinGlobalEventService').clientY$.onChange((y) => y !== undefined && follow(y));
  });
  drake.on('drop', () => {
    wasDropped = true;
  });
  drake.on('dragend', () => {
    stopFollowing();
    if (!wasDropped) return setAway(false);
    endScrolling();
    dialog.close();
  });
  onScopeEnd(scope, () => stopFollowing());
}
