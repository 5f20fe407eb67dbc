/*
 * Controls the scroll position of a chat and connects its message list with the comment input. The
 * position is a single offset, where 0 shows the end and negative values show older messages. The
 * template gets the observables for the sizes and the offset, and every change of the canvas
 * height runs a correction that keeps the visible rows still. Jumps, animations and corrections
 * all go through `scrollTo`, so a new movement replaces the running one. When the scope ends, the
 * offset is cached under a key of the place and restored once the content has loaded again.
 */
import { clamp } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Activity } from '../../shared/records';
import type { ChatPlace } from '../contracts';
import { findRow, makeRowHighlighter } from './rowElements';

/** Maximum distance in pixels from the newest message at which the chat scrolls to new ones. */
const nearEnd = 100;

interface Bindings extends ChatPlace {
  createdIn$: ReadOnlyObservableValue<number[] | undefined>;
  activitiesFilter$: ReadOnlyObservableValue<number | undefined>;
  /**
   * Compared with the `id` of the activities, while rows are found by their `uuid`.
   */
  initialActivityIdToHighlight?: number;
}

/**
 * A chat with its messages and the comment input. The canvas is anchored at its bottom and moved by an offset of 0 or less, so
 * older pages can be added above without moving the visible messages.
 */
lazyModule('tavrin.dialogs').component('tavrinChat', {
  templateUrl: '/templates/shared/chat/tavrin-chat',
  controller: inject(
    ['$attrs', '$element', '$scope', 'AuthenticationService', 'ChatInputLogic', 'ChatScrollPositionCache', 'tavgularComponentBindings'],
    ($attrs, $element, $scope, AuthenticationService, ChatInputLogic, positions, tavgularComponentBindings) => {
      const { createdIn$, activitiesFilter$, initialActivityIdToHighlight, ...place } = tavgularComponentBindings<Bindings>(
        $scope,
        $attrs,
        {
          list$: '$',
          listEntry$: '$',
          workspace$: '$',
          createdIn$: '$',
          activitiesFilter$: '$',
          initialActivityIdToHighlight: '?*',
        },
      );
      const chatInputLogic = ChatInputLogic(place);
      const positionKey = chatInputLogic.getUniqueKey('scroll-top');
      const canvasHeight$ = ObservableValue(0);
      const scrollContainerInnerHeight$ = ObservableValue(0);
      // The offset that shows the top of the canvas. A container of 600 pixels and a canvas of
      // 2000 give -1400. A canvas of 400 would give 200, which is cut to 0, so a short chat cannot
      // be scrolled.
      const getTopOffset = () => Math.min(scrollContainerInnerHeight$.getValue() - canvasHeight$.getValue(), 0);
      const scrollTop$ = ObservableValue.normalized(0, (offset: number) => clamp(offset, getTopOffset(), 0));
      const highlight = makeRowHighlighter();

      // A live collection, so its last element is the newest row at the time of reading.
      const rows = $element[0].getElementsByClassName('tavrin-chat-row');
      let newest = { row: undefined as Element | undefined, distance: 0 };
      /** Returns the distance from the top of a row to the end of the canvas. */
      const measureDistance = (row: Element) =>
        $element.find('.tavrin-chat__canvas')[0].getBoundingClientRect().bottom - row.getBoundingClientRect().top;

      /**
       * Keeps the visible messages in place. The offset is measured from the bottom, so each new message would move them up. If the
       * canvas has shrunk, it may end below the top.
       */
      function holdPosition() {
        // Only what changes from the top of the formerly newest row downwards counts. Older pages
        // above it leave the distance as it was and give 0, as does a row that has been removed.
        const growth = newest.row?.isConnected ? measureDistance(newest.row) - newest.distance : 0;
        const offset = scrollTop$.getValue();
        // If a message of 80 pixels arrives below while the offset is -300, it becomes -380 and
        // the same rows stay visible. Within 100 pixels of the end the offset is kept, so the new
        // message comes into view.
        if (offset < -nearEnd && growth !== 0) scrollTo(offset - growth);
        else if (offset < getTopOffset()) scrollTo(offset);
        const row = rows[rows.length - 1];
        newest = { row, distance: row ? measureDistance(row) : 0 };
      }

      const timers = new Set<number>();
      // Timers that have already run stay in the set, as clearing them again does no harm.
      const later = (milliseconds: number, run: () => void) => timers.add(window.setTimeout(run, milliseconds));
      let stopAnimation = () => {};

      function scrollTo(target: number, animate = false) {
        stopAnimation();
        if (!animate) return scrollTop$.setValue(target);
        let step = 0;
        // Each step covers a growing share of the remaining way: from -120 to 0, the first moves
        // 120 * 1/12 = 10 pixels and the second 110 * 2/12, about 18. The twelfth covers all that
        // is left.
        const steps = setInterval(() => {
          const offset = scrollTop$.getValue();
          scrollTop$.setValue(offset + ((target - offset) * ++step) / 12);
        }, 16);
        // Stops the interval, which has no end of its own, and sets the exact target even if some
        // steps came late.
        const end = setTimeout(() => scrollTo(target), 200);
        stopAnimation = () => {
          clearInterval(steps);
          clearTimeout(end);
        };
      }
      const scrollUp = () => scrollTo(getTopOffset(), true);

      function scrollChatRowIntoView(row: JQLite, animate: boolean) {
        const [canvas] = $element.find('.tavrin-chat__canvas');
        // Puts the row at the top of the container. With a top offset of -1400, a row 500 pixels
        // below the top of the canvas needs -900. For rows close to the end the result can be
        // positive and is limited to 0.
        scrollTo(row[0].getBoundingClientRect().top - canvas.getBoundingClientRect().top + getTopOffset(), animate);
      }

      const showScrollDownButton$ = computed(
        $scope,
        [scrollTop$, chatInputLogic.enrichments$, chatInputLogic.replyTo$, chatInputLogic.audioRecorder$],
        (offset, enrichments, replyTo, recorder) => offset < -nearEnd && enrichments.length === 0 && !replyTo && !recorder,
        { distinctUntilChanged: true },
      );
      // Cleared as soon as the scroll button disappears, for instance when the user reaches the
      // end.
      const showNewActivitiesIndicator$ = ObservableValue(false);

      window.addEventListener('statusTap', scrollUp);
      onScopeEnd(
        $scope,
        showScrollDownButton$.onChange((isShown) => !isShown && showNewActivitiesIndicator$.setValue(false)),
        chatInputLogic.onCommentCreated(() => later(0, () => scrollTo(0))),
        canvasHeight$.onChange(holdPosition),
        () => {
          window.removeEventListener('statusTap', scrollUp);
          stopAnimation();
          for (const timer of timers) clearTimeout(timer);
          // Read after the animation has been stopped, so the cached value is final.
          positions.set(positionKey, scrollTop$.getValue());
        },
      );

      expose($scope, {
        chatInputLogic,
        createdIn$,
        activitiesFilter$,
        scrollTop$,
        canvasHeight$,
        scrollContainerInnerHeight$,
        scrollContainerOuterHeight$: ObservableValue(0),
        scrollContainerWidth$: ObservableValue(0),
        showScrollDownButton$,
        showNewActivitiesIndicator$,
        scrollDown: () => scrollTo(0, true),
        scrollChatRowIntoView,

        onChatContentLoaded(activities: readonly Activity[]) {
          if (!initialActivityIdToHighlight) {
            later(100, () => positions.has(positionKey) && scrollTo(positions.get(positionKey)));
            return;
          }
          const activity = activities.find(({ id }) => id === initialActivityIdToHighlight);
          later(500, () => {
            // The activity is not among the loaded ones, so the chat moves to the oldest message
            // it has.
            if (!activity) return scrollUp();
            const row = findRow($element, activity.uuid);
            if (row.length === 0) return;
            scrollChatRowIntoView(row, true);
            highlight(row);
          });
        },

        onActivitiesAdded(activities: readonly Activity[]) {
          // One own activity is enough to skip the whole batch, as an own comment scrolls the chat
          // to the end anyway.
          if (activities.some(({ userId }) => userId === AuthenticationService.getCurrentUserId())) return;
          if (showScrollDownButton$.getValue()) showNewActivitiesIndicator$.setValue(true);
        },
      });
    },
  ),
});
