import type { CommentToShow } from '../../activity/contracts';
import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import { onScopeEnd } from '../../binding/screen';
import type { ListEntry } from '../../shared/records';

/** In milliseconds. Fields and comments load one after another, and move the comment each time. */
const longestLoad = 10_000;
const usersActions = ['pointerdown', 'wheel', 'keydown'] as const;

interface Needs {
  $scope: angular.IScope;
  details: HTMLElement;
  commentToShow$: ObservableValue<CommentToShow | null>;
  listEntry$: ReadOnlyObservableValue<ListEntry>;
  canvasHeight$: ReadOnlyObservableValue<number>;
  prepare(): void;
  scrollTo(row: Element): void;
}

/** Scrolls to the comment whose notification was clicked, and keeps it in view until the details are complete or the user does something. */
export function showCommentOfNotification({ $scope, details, commentToShow$, listEntry$, canvasHeight$, prepare, scrollTo }: Needs) {
  let stop = () => {};
  const loadOlder = () => details.querySelector<HTMLElement>('.tavrin-load-older-activities')?.click();
  const end = commentToShow$.stream((comment) => {
    if (!comment || comment.listEntryId !== listEntry$.getValue().id) return;
    stop();
    const showing = new AbortController();
    const unfollow = canvasHeight$.stream(() => {
      const rows = [...details.querySelectorAll('[activity-id]')];
      const idOf = (row: Element) => Number(row.getAttribute('activity-id'));
      const row = rows.find((candidate) => idOf(candidate) === comment.activityId);
      if (row) scrollTo(row);
      // the height also changes during a digest, in which a click would fail
      else if (rows.length > 0 && rows.every((newer) => idOf(newer) > comment.activityId)) setTimeout(loadOlder);
    });
    const timer = setTimeout(() => stop(), longestLoad);
    stop = () => {
      unfollow();
      clearTimeout(timer);
      showing.abort();
    };
    for (const type of usersActions) window.addEventListener(type, stop, { capture: true, passive: true, signal: showing.signal });
    prepare();
    // the entry may be opened again without the notification
    commentToShow$.setValue(null);
  });
  onScopeEnd($scope, end, () => stop());
}
