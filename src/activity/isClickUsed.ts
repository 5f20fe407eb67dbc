/** Returns whether a button inside a toast has handled the click. Templates pass jQuery's event, which has no `defaultPrevented`. */
export const isClickUsed = (event: Event | JQuery.TriggeredEvent): boolean =>
  'isDefaultPrevented' in event ? event.isDefaultPrevented() : event.defaultPrevented;
