import { announceWhenSaved } from '../../binding/announceWhenSaved';
import { startAttempt } from '../../binding/failureToast';
import type { Injector } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import type { ListEntry } from '../../shared/records';
import type { Drake } from '../../ui/contracts';

const name = 'tavrin-move-entry-to-list';
const targetClass = `${name}-target`;
const feedback = (state: 'hovered' | 'pending' | 'success' | 'error') => `${targetClass}-${state}`;

/** Height of the area at the top of the page, in pixels, in which a dragged entry opens the navigation with the other lists. */
const topZone = 50;
/** After so many pixels, the direction of the pointer counts. */
const courseLength = 40;
/** In pixels. */
const narrowCard = { width: 120, leftOfPointer: 30 };
const animationDuration = 150;
const timeToSeeFeedback = 500;

interface Options {
  $injector: Injector;
  dragInstance: Drake;
  findEntry: (uuid: string | null) => ListEntry | undefined;
  getScrollContainer: () => JQLite;
  forceRerender: () => void;
}

/**
 * Lets the user drag an entry over the navigation, where its card shrinks, and drop it on another list. Returns a function that
 * tells whether this is in progress. The events of the normal drag must be ignored then.
 */
export function followMovesToOtherLists({ $injector, dragInstance, findEntry, getScrollContainer, forceRerender }: Options): () => boolean {
  const $rootScope = $injector.get('$rootScope');
  const dialogs = $injector.get('TavrinUiDialogService');
  const scrolling = $injector.get('TavrinUiDragAndDropScrollInterface').events;
  let isOverNavigation = false;
  /** Stays true until the drop has been handled. */
  let isActive = false;
  let isCancelled = false;
  let isAnimated = false;
  let isDocked = false;
  /** Where the pointer was when its direction was last judged. */
  let course = { x: 0, y: 0, isLeft: true };
  let mirror: HTMLElement | undefined;
  let target: Element | undefined;
  let pane: Element | null | undefined;

  const emit = (event: 'drag' | 'dragend') => $rootScope.$applyAsync(() => void $rootScope.$emit(`${name}:${event}`));
  const scroll = (element: Element | null | undefined, event: string) => element && jQuery(element as HTMLElement).trigger(event);
  const findCard = () => mirror?.querySelector<HTMLElement>('.tavrin-badge') ?? undefined;

  /** Whether the pointer is on its way from the top of the page to the navigation, which opens there. */
  function isHeadingLeft({ clientX, clientY }: MouseEvent): boolean {
    const [left, down] = [course.x - clientX, Math.abs(clientY - course.y)];
    if (Math.hypot(left, down) >= courseLength) course = { x: clientX, y: clientY, isLeft: left >= down / 2 };
    return course.isLeft;
  }

  function isInZone(event: MouseEvent): boolean {
    const { clientX, clientY } = event;
    const isLeft = clientX < dialogs.getWidthForDockMode(dialogs.dockModes.outerLeft);
    const isAbove = clientY <= topZone;
    if (isLeft || isAbove) course = { x: clientX, y: clientY, isLeft: true };
    if (isOverNavigation) return isLeft || isAbove || isHeadingLeft(event);
    return isDocked ? isLeft : isAbove;
  }

  function resizeCard(width: number, left: number) {
    const card = findCard();
    if (!card) return;
    isAnimated = true;
    const still = matchMedia('(prefers-reduced-motion: reduce)').matches;
    const end = () => {
      isAnimated = false;
    };
    card
      .animate({ width: `${width}px`, translate: `${left}px` }, { duration: still ? 0 : animationDuration, fill: 'forwards' })
      .finished.then(end, end);
  }

  function enter({ clientX }: MouseEvent) {
    isOverNavigation = true;
    isActive = true;
    findCard()?.classList.add(`${name}-active-badge`);
    resizeCard(narrowCard.width, clientX - narrowCard.leftOfPointer - mirror!.getBoundingClientRect().left);
    getScrollContainer().trigger(scrolling.end);
    emit('drag');
  }

  function leave() {
    hover(undefined);
    scroll(pane, scrolling.end);
    pane = undefined;
    if (!isOverNavigation) return;
    isOverNavigation = false;
    emit('dragend');
    findCard()?.classList.remove(`${name}-active-badge`);
    if (mirror?.isConnected) resizeCard(mirror.getBoundingClientRect().width, 0);
  }

  function hover(next: Element | undefined) {
    if (next === target) return;
    target?.classList.remove(feedback('hovered'));
    next?.classList.add(feedback('hovered'));
    target = next;
  }

  function onMove(event: MouseEvent) {
    if (!mirror || isAnimated) return;
    const isNear = isInZone(event);
    if (isNear && !isOverNavigation) enter(event);
    else if (!isNear && isOverNavigation) {
      leave();
      isActive = false;
      getScrollContainer().trigger(scrolling.start);
    }
    if (!isOverNavigation) return;
    const under = document.elementsFromPoint(event.clientX, event.clientY).find((element) => !mirror!.contains(element));
    hover(under?.closest(`.${targetClass}`) ?? undefined);
    const nextPane = under?.closest(`.${targetClass}-container`)?.querySelector('[tavrin-ui-scrollpane]');
    if (nextPane !== pane) {
      scroll(pane, scrolling.end);
      scroll(nextPane, scrolling.start);
      pane = nextPane;
    }
  }
  const onKey = ({ key }: KeyboardEvent) => {
    if (key === 'Escape') isCancelled = true;
  };

  async function dropOn(element: Element, uuid: string | null) {
    const entry = findEntry(uuid);
    const reportFailure = startAttempt($injector, { textId: 'LIST_VIEW.DRAG_AND_DROP_FAILED' });
    if (!entry) {
      console.error('listEntry not found', uuid);
      reportFailure();
      return;
    }
    const lists = $injector.get('WorkspacesAndListsLiveCache').lists$.getValue();
    const list = lists.find((candidate) => candidate.uuid === element.getAttribute('list-uuid'));
    const source = lists.find(({ id }) => id === entry.listId);
    if (!list || !source || list === source) return;

    const flash = (state: 'success' | 'error') => {
      element.classList.add(feedback(state));
      setTimeout(() => element.classList.remove(feedback(state)), timeToSeeFeedback);
    };
    element.classList.add(feedback('pending'));
    try {
      const { moveToList } = await $injector.get('$q').when(import('../dialogs/moveToList'));
      await announceWhenSaved(
        $injector,
        () => moveToList($injector, entry, source, list),
        (isMoved) => isMoved && flash('success'),
      );
    } catch (error) {
      reportFailure(error);
      flash('error');
    } finally {
      element.classList.remove(feedback('pending'));
    }
  }

  dragInstance.on('drag', () => {
    const { dockMode, isOpen } = dialogs.getDockSettingsForKey('navigationPanel');
    isDocked = dockMode !== dialogs.dockModes.none && Boolean(isOpen);
    isCancelled = false;
    // on touch devices, the navigation cannot be reached without leaving the list
    window.addEventListener('mousemove', onMove);
    window.addEventListener('keydown', onKey, true);
  });
  dragInstance.on('cloned', (copy: HTMLElement, _item: Element, type: string) => {
    if (type === 'mirror') mirror = copy;
  });
  dragInstance.on('dragend', (item: Element) => {
    window.removeEventListener('mousemove', onMove);
    // the drag-and-drop library still has to receive the key event
    setTimeout(() => {
      window.removeEventListener('keydown', onKey, true);
      const dropTarget = isCancelled ? undefined : target;
      const wasActive = isActive;
      leave();
      mirror = undefined;
      isActive = false;
      if (!wasActive) return;
      // put the entry back: it was only dragged across the rows
      forceRerender();
      if (dropTarget) void dropOn(dropTarget, item.getAttribute('list-entry-uuid'));
    });
  });
  return () => isActive;
}
