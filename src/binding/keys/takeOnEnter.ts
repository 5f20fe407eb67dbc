import { noop } from 'lodash-es';
import { inDigest } from '../digest';
import { isForInputMethod, isTextField } from '../utils/focus';
import { holdKeysDuring, holdLate, record } from './typeAhead';

/**
 * Calls `take` with the text of a search line when the user presses Enter in it. The following keys wait for its result. If it returns
 * undefined, Enter keeps its usual effect.
 */
export function takeOnEnter([container]: JQLite, take: (text: string) => PromiseLike<unknown> | undefined): void {
  function onKeyDown(event: KeyboardEvent) {
    const { key, target, repeat } = event;
    if (key !== 'Enter' || repeat || !isTextField(target as Element) || isForInputMethod(event)) return;
    const text = (target as HTMLInputElement).value.trim();
    const result = take(text);
    if (!result) return;
    event.preventDefault();
    // it must not end the edit before the text is taken
    if (text) event.stopPropagation();
    holdKeysDuring(() => result);
  }
  // Before the keyboard navigation of the dialog, in which Enter leads to the first result.
  container.addEventListener('keydown', onKeyDown, { capture: true });
}

/**
 * Lets the down arrow in a search line lead to what is found for its text, and not to an earlier result. `search` returns undefined if that was
 * found already. If it resolves with false, the search has failed, and the keys are dropped.
 */
export function searchOnArrowDown(
  scope: angular.IScope,
  [container]: JQLite,
  search: (text: string) => PromiseLike<boolean> | undefined,
): void {
  function onKeyDown(event: KeyboardEvent) {
    const { key, target } = event;
    if (key !== 'ArrowDown' || !isTextField(target as Element) || isForInputMethod(event)) return;
    const result = search((target as HTMLInputElement).value.trim());
    // draw what was found before the keyboard navigation of the dialog looks for it
    if (!result) return inDigest(scope, noop);
    event.preventDefault();
    event.stopPropagation();
    holdKeysDuring(() => result);
    holdLate(record(event));
  }
  container.addEventListener('keydown', onKeyDown, { capture: true });
}

export const completionEvent = 'tavrin-value-complete';
/** Reports that a key has set the only value of a field. Returns whether a grid closes its dialog. */
export const reportCompletion = () => !document.dispatchEvent(new Event(completionEvent, { cancelable: true }));
