import type { KeyPress } from '../../binding/contracts';
import { hasCommandKey } from '../../binding/keys/typeAhead';
import { isControl, isForInputMethod, isTextField } from '../../binding/utils/focus';
import type { CellMove } from '../contracts';

/** An input, a text of one line, a form whose fields Tab goes through first, a search, or a text in which both keys type. */
export type EditorKind = 'line' | 'text' | 'form' | 'search' | 'lines';

const hasFieldBehind = (target: Element, isBackward: boolean) =>
  [...(target.closest('.tavrin-ui-dialog-window')?.querySelectorAll('input') ?? [])].some(
    (field) =>
      isTextField(field) &&
      field.checkVisibility() &&
      target.compareDocumentPosition(field) & (isBackward ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING),
  );

/** Returns whether the arrow key leads from an input to another cell. The keys to the side move the caret, unless the number is new. */
export function leavesLine({ key = '', target, shiftKey, ctrlKey, metaKey, altKey }: KeyPress, isNew = false) {
  if (key === 'ArrowUp' || key === 'ArrowDown') return true;
  const isNewNumber = isNew && (target as HTMLInputElement).inputMode === 'decimal';
  return isNewNumber && ['ArrowLeft', 'ArrowRight'].includes(key) && !(shiftKey || ctrlKey || metaKey || altKey);
}

const arrows: Readonly<Record<string, CellMove | undefined>> = {
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
};

/** Returns to which cell the key leads from a dialog over a cell. Undefined if the key has another effect there. */
export function findMove(event: KeyboardEvent, kind: EditorKind): CellMove | undefined {
  const { key, shiftKey } = event;
  const target = event.target as Element;
  if (event.repeat || event.altKey || hasCommandKey(event) || isForInputMethod(event) || kind === 'lines') return undefined;
  if (isControl(target) && !isTextField(target)) return undefined;
  // Enter takes what was found
  if (kind === 'search' && ((target as HTMLInputElement).value ?? (isTextField(target) && target.textContent))) return undefined;
  if ((kind === 'line' || kind === 'text') && leavesLine(event)) return arrows[key];
  const direction = shiftKey ? -1 : 1;
  if (key === 'Enter') return kind === 'text' && shiftKey ? undefined : { x: 0, y: direction };
  if (key !== 'Tab' || (kind === 'form' && hasFieldBehind(target, shiftKey))) return undefined;
  return { x: direction, y: 0, tabBehavior: true };
}
