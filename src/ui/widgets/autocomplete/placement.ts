const menuWidth = 250;
const menuHeight = 200;
const gapToWindow = 15;
const roomBelow = 150;

/**
 * Positions the menu at the text cursor. It moves to the left if the window is too narrow, and above the text cursor if there is no
 * space below.
 */
export function placeMenu(caret: { left: number; top: number }, app: { width: number; height: number }) {
  const left = caret.left - Math.max(caret.left + menuWidth + gapToWindow - app.width, 0);
  return caret.top + roomBelow < app.height
    ? { left, right: 'auto', top: caret.top + 20, bottom: 'auto', maxHeight: Math.min(menuHeight, app.height - caret.top - 25) }
    : { left, right: 'auto', top: 'auto', bottom: app.height - caret.top + 5, maxHeight: Math.min(menuHeight, caret.top - 10) };
}
