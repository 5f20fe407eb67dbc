interface Size {
  width: number;
  height: number;
}

const gap = 5;

/** Places the actions beside the card if there is room, otherwise above or below it, and always inside the window. */
export function placeActions(card: Size & { top: number; left: number }, actions: Size, app: Size) {
  const right = card.left + card.width;
  const within = (top: number) => Math.max(0, Math.min(top, app.height - actions.height));
  if (right + actions.width + gap < app.width) {
    const fitsBelow = card.top + actions.height + gap < app.height;
    return { left: right + gap, top: within(fitsBelow ? card.top : card.top - (actions.height - card.height)) };
  }
  const above = card.top - actions.height - gap;
  return { left: Math.max(0, right - actions.width), top: within(above > 0 ? above : card.top + card.height + gap) };
}
