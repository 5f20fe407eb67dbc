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
  /** Gets `windowClass` while it is away. */
  awayClass: string;
  /** Scrolls at its edges while the dialog is away. */
  canvas: JQLite;
  close(): void;
}

/** On a phone the dialog covers the map: it leaves when a row reaches the top edge, and returns when it reaches the bottom. */
export function getOutOfTheWay({ $injector, scope, drake, element, canvas, ...dialog }: Options) {
  const { events } = $injector.get('TavrinUiDragAndDropScrollInterface');
  let height = 0;
  let isAway = false;
  let isScrolling = false;
  let wasDropped = false;
  /** A modal dialog makes the page inert, and no drop target is found in an inert page. */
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
    // Not while the finger is still above the map: it would run off before anybody could aim.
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
