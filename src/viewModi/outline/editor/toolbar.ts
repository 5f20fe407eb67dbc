/*
 * Builds the formatting buttons and keeps track of where their toolbar belongs while a block is
 * edited. A click looks up the current edit and changes its selected text, either by putting a
 * markdown marker on both sides or by wrapping it in a coloured span. `followSelection` runs once
 * per edit and publishes a position relative to the editor element, or null to hide the toolbar.
 * Its listeners end with the signal of the edit.
 */
import { ignoreCancel } from '../../../binding/ignoreCancel';
import { ObservableValue } from '../../../binding/observableValue';
import type { Editor } from './editor';
import type { Edit } from './inlineEdit';

/** The height of the toolbar plus the gap below it. */
const DISTANCE_ABOVE_SELECTION = 35;
const WIDTH = '144px';

/** Adds spaces around the marker if there are none, since markdown only recognizes it at the edge of a word. */
export function wrapWithBlanks(text: string, start: number, end: number, marker: string) {
  // In 'abc' with 'b' selected (1 to 2), both neighbours are letters, so ' **b** ' is inserted and
  // the caret goes to 1 + 4 = 5, just before the closing marker.
  const selected = text.slice(start, end);
  // A blank inside the selection moves outside the marker, because `trim` removes it below. At the
  // start of the text there is no previous character, and no blank is added.
  const leading = /^\s/.test(selected) || /\S/.test(text[start - 1] ?? '') ? ' ' : '';
  const trailing = /\s$/.test(selected) || /\S/.test(text[end] ?? '') ? ' ' : '';
  const opened = leading + marker + selected.trim();
  return { insertion: opened + marker + trailing, caretPosition: start + opened.length };
}

/** Shows the formatting buttons above selected text in the edited block. */
export function makeToolbar({ $injector, element, edits }: Editor) {
  const $translate = $injector.get('$translate');
  const toolbarPosition$ = ObservableValue.withOptions<{ left: string; top: string } | null>(null, { distinctUntilChanged: true });

  const wrap = (marker: string) => (edit: Edit) => {
    const { start, end } = edit.getSelection();
    const { insertion, caretPosition } = wrapWithBlanks(edit.getText(), start, end, marker);
    edit.replace(start, end, insertion);
    edit.select(caretPosition);
  };

  const color = (property: string) => async (edit: Edit, title: string, toggleElement: Element) => {
    // The offsets are read before the dialog opens, and are still needed after the wait.
    const { start, end } = edit.getSelection();
    const dialog = $injector.get('TavrinUiColorSelectDialog')({ title, nullable: false, extendedPicker: true });
    const hex = await ignoreCancel(edit.keepOpenDuring(() => dialog.open({ mode: 'dropdown', toggleElement })));
    // Without a chosen colour, or if the edit ended while the dialog was open, the text stays as
    // it is.
    if (!hex || edit.signal.aborted) return;
    const opened = `<span style="${property}: ${$injector.get('utils').hexToRgba(hex, 1)};">${edit.getText().slice(start, end)}`;
    edit.replace(start, end, `${opened}</span>`);
    edit.select(start + opened.length);
  };

  const button = (id: string, iconClassNames: string, apply: (edit: Edit, title: string, toggle: Element) => unknown) => ({
    title: $translate.instant(id),
    iconClassNames,
    onSelect({ currentTarget }: JQuery.TriggeredEvent) {
      const edit = edits.getCurrent();
      // Run outside the click's digest, just like typing.
      if (edit) setTimeout(() => apply(edit, $translate.instant(id), currentTarget));
    },
  });

  function followSelection(edit: Edit) {
    let isMouseDown = false;
    function setToolBarAndItsPosition() {
      // Keep the button, since the colour dialog is positioned at it.
      if (edit.isKeptOpen()) return;
      const selection = document.getSelection();
      // While the mouse button is down the position is null, so the toolbar does not follow a
      // selection that is still being dragged.
      const isShown =
        !isMouseDown && selection?.type === 'Range' && edit.input.contains(selection.anchorNode) && selection.toString().trim();
      const line = isShown ? selection.getRangeAt(selection.rangeCount - 1).getClientRects()[0] : undefined;
      const outline = line && element.getBoundingClientRect();
      // With the selected line at x 300, y 250 and the editor at x 100, y 50, left is 200px and
      // top is 250 - 50 - 35 = 165px. The clamp keeps the whole width inside the editor.
      toolbarPosition$.setValue(
        outline
          ? { left: `clamp(0px, ${line.x - outline.x}px, 100% - ${WIDTH})`, top: `${line.y - outline.y - DISTANCE_ABOVE_SELECTION}px` }
          : null,
      );
    }
    function onMouse({ type }: Event) {
      isMouseDown = type === 'mousedown';
      // Releasing the button need not change the selection, so the position is worked out here as
      // well.
      if (!isMouseDown) setToolBarAndItsPosition();
    }
    const { signal } = edit;
    document.addEventListener('mousedown', onMouse, { signal });
    document.addEventListener('mouseup', onMouse, { signal });
    document.addEventListener('selectionchange', setToolBarAndItsPosition, { signal });
    signal.addEventListener('abort', () => toolbarPosition$.setValue(null));
  }

  return {
    toolbarPosition$,
    followSelection,
    toolbarButtons: [
      button('RICH_TEXT_EDITOR.BUTTON_BAR.BOLD', 'tvi tvi-bold', wrap('**')),
      button('RICH_TEXT_EDITOR.BUTTON_BAR.ITALIC', 'tvi tvi-italic', wrap('_')),
      button('SHORTCUTS.STRIKETHROUGH', 'fa fa-strikethrough', wrap('~~')),
      button('TEXT_COLOR', 'tvi tvi-theme-o', color('color')),
      button('BACKGROUND_COLOR', 'fa fa-tint', color('background-color')),
    ],
  };
}
