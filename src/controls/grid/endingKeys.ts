import { hasCommandKey } from '../../binding/keys/typeAhead';
import { isControl, isForInputMethod, isTextField } from '../../binding/utils/focus';

/** Whether Tab indents in the text: in Markdown, and in a list. */
function isIndented(target: Element) {
  const place = document.getSelection()?.anchorNode;
  return target.closest('.cm-content') !== null || Boolean((place instanceof Element ? place : place?.parentElement)?.closest('li'));
}

const endingKeys = {
  text: (key: string, target: Element) => key === 'Tab' && isTextField(target) && !isIndented(target),
  /** With a text in the search, Enter takes what was found. */
  search: (key: string, target: Element) =>
    key === 'Enter' && !((target as HTMLInputElement).value ?? (isTextField(target) && target.textContent)),
};

/** What a dialog over a cell contains. */
export type EditorKind = keyof typeof endingKeys;

/** Whether the key ends the edit in a dialog over a cell. */
export function endsEdit(event: KeyboardEvent, kind: EditorKind) {
  const target = event.target as Element;
  if (event.repeat || event.altKey || hasCommandKey(event) || isForInputMethod(event)) return false;
  return !(isControl(target) && !isTextField(target)) && endingKeys[kind](event.key, target);
}
