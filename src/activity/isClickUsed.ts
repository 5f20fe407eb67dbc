/** Returns whether a button inside a toast has handled the click. Templates pass jQuery's event, which has no `defaultPrevented`. */
export const isClickUsed = (event: Event): boolean =>
  event.defaultPrevented || Boolean((event as unknown as JQuery.Event).isDefaultPrevented?.());
