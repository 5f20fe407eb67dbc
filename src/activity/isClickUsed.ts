/** Whether a button inside a toast has used the click. Templates hand over jQuery's event, which has no `defaultPrevented`. */
export const isClickUsed = (event: Event): boolean =>
  event.defaultPrevented || Boolean((event as unknown as JQuery.Event).isDefaultPrevented?.());
