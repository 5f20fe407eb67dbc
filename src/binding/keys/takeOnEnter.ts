import { isForInputMethod, isTextField } from '../utils/focus';
import { holdKeysDuring } from './typeAhead';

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

export const completionEvent = 'tavrin-value-complete';
/** Reports that a key has set the only value of a field. Returns whether a grid closes its dialog. */
export const reportCompletion = () => !document.dispatchEvent(new Event(completionEvent, { cancelable: true }));
