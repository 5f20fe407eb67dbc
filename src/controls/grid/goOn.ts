import { hasCommandKey } from '../../binding/keys/typeAhead';
import { isControl, isForInputMethod, isTextField } from '../../binding/utils/focus';
import type { CellMove } from '../contracts';

/** A text, or a search. */
export type EditorKind = 'text' | 'search';

/** Whether Tab indents in the text: in Markdown, and in a list. */
function isIndented(target: Element) {
  const place = document.getSelection()?.anchorNode;
  return target.closest('.cm-content') !== null || Boolean((place instanceof Element ? place : place?.parentElement)?.closest('li'));
}

/** Returns to which cell the key leads from a dialog over a cell. Undefined if the key has another effect there. */
export function findMove(event: KeyboardEvent, kind: EditorKind): CellMove | undefined {
  const { key, shiftKey } = event;
  const target = event.target as Element;
  if (event.repeat || event.altKey || hasCommandKey(event) || isForInputMethod(event)) return undefined;
  if (isControl(target) && !isTextField(target)) return undefined;
  const direction = shiftKey ? -1 : 1;
  const tab = { x: direction, y: 0, tabBehavior: true };
  if (kind === 'text') return key === 'Tab' && isTextField(target) && !isIndented(target) ? tab : undefined;
  // Enter takes what was found
  if ((target as HTMLInputElement).value ?? (isTextField(target) && target.textContent)) return undefined;
  return key === 'Enter' ? { x: 0, y: direction } : key === 'Tab' ? tab : undefined;
}
