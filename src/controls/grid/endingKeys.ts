import { hasCommandKey } from '../../binding/keys/typeAhead';
import { isControl, isForInputMethod, isTextField } from '../../binding/utils/focus';
import { moment } from '../../shared/dateTime';
import { readTypedDate } from '../../shared/utils/dates/readDates';
import { foldText } from '../../shared/utils/foldText';
import type { CellMove } from '../contracts';

/** What a dialog over a cell contains: a text of several lines, the fields of a date, or a search. */
export type EditorKind = 'text' | 'date' | 'search';

const searchLine = '.tavrin-ui-search input, .tavrin-categories-edit__query input';
/** Returns the text of the search line in which the key was pressed. */
export const getSearched = ({ target }: Event) =>
  (target as Element).matches(searchLine) ? (target as HTMLInputElement).value.trim() : undefined;

/** Whether Tab indents in the text: in Markdown, and in a list. */
function isIndented(target: Element) {
  const place = document.getSelection()?.anchorNode;
  return target.closest('.cm-content') !== null || Boolean((place instanceof Element ? place : place?.parentElement)?.closest('li'));
}

/** Whether the key leads out of the text field. With a text in it, Enter takes or adds something, unless that is the present value. */
function leavesField(event: KeyboardEvent, kind: EditorKind, present: string) {
  if (kind === 'text') return event.key === 'Tab' && !isIndented(event.target as Element);
  if (kind === 'date') return true;
  if (event.key === 'Tab') return getSearched(event) !== undefined;
  const { value, textContent } = event.target as HTMLInputElement;
  return ['', foldText(present)].includes(foldText((value ?? textContent).trim()));
}

/** Whether the key leads out of the list of labels. The next control is the Cancel button. */
const leavesLabels = ({ key, shiftKey, target }: KeyboardEvent) =>
  key === 'Tab' && !shiftKey && (target as Element).matches('.tavrin-category-item');

/**
 * Returns to which cell the key leads from a dialog over a cell. Undefined if the key has another effect there. `present` is the name in a
 * field for one.
 */
export function findMove(event: KeyboardEvent, kind: EditorKind, present = ''): CellMove | undefined {
  const { key, shiftKey } = event;
  const target = event.target as Element;
  if (!['Enter', 'Tab'].includes(key) || event.repeat || event.altKey || hasCommandKey(event) || isForInputMethod(event)) return undefined;
  if (isTextField(target) ? !leavesField(event, kind, present) : kind === 'text' || (isControl(target) && !leavesLabels(event)))
    return undefined;
  const direction = shiftKey ? -1 : 1;
  return key === 'Enter' ? { x: 0, y: direction } : { x: direction, y: 0, tabBehavior: true };
}

/** Returns the field of a date to which Tab leads. What was typed together with the day, such as its time, is skipped. */
export function findNextField({ key, shiftKey, target }: KeyboardEvent, dateFormat: string): HTMLInputElement | undefined {
  const field = target as HTMLInputElement;
  if (key !== 'Tab' || !isTextField(field)) return undefined;
  const inputs = [...field.closest('.tavrin-ui-dialog-window')!.querySelectorAll('input')];
  const fields = inputs.filter((input) => isTextField(input) && input.checkVisibility());
  const place = fields.indexOf(field);
  if (shiftKey) return fields[place - 1];
  const typed = readTypedDate(field.value, dateFormat, { date: moment().format('YYYY-MM-DD') });
  const isTyped = (other: Element) => (other.parentElement === field.parentElement ? typed?.hasTime : typed?.endDate);
  return fields.slice(place + 1).find((other) => !isTyped(other));
}
