/*
 * Keeps the scroll measurements of a details pane in observables and derives from them whether its
 * end is near and whether a button for scrolling down is due. The measurements are only read here,
 * so the code that owns the pane has to set them; until the container is set, requests to scroll
 * do nothing.
 */
import type { ChatInput } from '../../activity/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed } from '../../binding/screen';

const animationMilliseconds = 200;
/** Closer to the end than this, in pixels, counts as being at the end. */
const nearEnd = 50;
const spaceAboveRow = 50;

interface Needs {
  $scope: angular.IScope;
  chatInputLogic: Pick<ChatInput, 'enrichments$' | 'replyTo$' | 'audioRecorder$'>;
}

/** Follows the scroll position of an entry's details, and scrolls to their top or end. */
export function followScrolling({ $scope, chatInputLogic }: Needs) {
  const scrollTop$ = ObservableValue(0);
  const scrollContainer$ = ObservableValue<JQLite | null>(null);
  const scrollContainerHeight$ = ObservableValue(0);
  const canvasHeight$ = ObservableValue(0);
  // Negative when the content is shorter than its container: 300 in 500 gives -200, which still
  // counts as being at the end.
  const maxScrollTop$ = computed($scope, [canvasHeight$, scrollContainerHeight$], (canvas, container) => canvas - container);

  function scrollTo(getTop: (pane: HTMLElement) => number, animate?: boolean) {
    const container = scrollContainer$.getValue();
    if (!container) return;
    const scrollTop = Math.max(0, getTop(container[0]));
    // Ends a running animation first, because jQuery would otherwise queue the new one behind it.
    if (animate) container.stop().animate({ scrollTop }, animationMilliseconds);
    else container[0].scrollTop = scrollTop;
  }

  return {
    isAtEnd: () => maxScrollTop$.getValue() - scrollTop$.getValue() <= nearEnd,
    scrollTop$,
    scrollContainer$,
    scrollContainerHeight$,
    canvasHeight$,
    maxScrollTop$,
    showScrollDownButton$: computed(
      $scope,
      [maxScrollTop$, scrollTop$, chatInputLogic.enrichments$, chatInputLogic.replyTo$, chatInputLogic.audioRecorder$],
      (maxScrollTop, scrollTop, enrichments, replyTo, audioRecorder) =>
        maxScrollTop - scrollTop > nearEnd && enrichments.length === 0 && !replyTo && !audioRecorder,
    ),
    scrollDown: (animate?: boolean) => scrollTo((pane) => pane.scrollHeight - pane.clientHeight, animate),
    scrollUp: (animate?: boolean) => scrollTo(() => 0, animate),
    scrollChatRowIntoView({ row, animate }: { row: JQLite; animate?: boolean }) {
      // Both rectangles are relative to the viewport, so their difference is added to the current
      // position: 400 + 320 - 120 - 50 scrolls to 550 and leaves 50 pixels above the row.
      scrollTo((pane) => pane.scrollTop + row[0].getBoundingClientRect().top - pane.getBoundingClientRect().top - spaceAboveRow, animate);
    },
  };
}
