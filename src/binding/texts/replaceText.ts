import { findTextChanges, moveCaret } from '../../shared/utils/texts/textChanges';
import type { CaretUtils } from '../contracts';

type Utils = Pick<
  CaretUtils,
  'getCaretPositionInElement' | 'getPlainTextValueOfContentEditableElement' | 'setCaretPositionInContentEditableElement'
>;

/** Replaces the text of an editable element while the user is typing. The caret stays in its line. Returns the new text. */
export function replaceText(utils: Utils, element: JQLite, text: string): string {
  const before = utils.getPlainTextValueOfContentEditableElement({ element, trim: false });
  // the line break that was typed last is not part of the stored text
  const changed = text + before.slice(before.trimEnd().length);
  const caret = element[0].contains(document.activeElement) ? utils.getCaretPositionInElement(element) : undefined;
  element.text(changed);
  if (caret !== undefined) {
    utils.setCaretPositionInContentEditableElement(element, moveCaret(findTextChanges(before, changed), caret));
  }
  return changed;
}
