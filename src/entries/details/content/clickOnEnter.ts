/** Lets Enter start editing a text that has the focus, as a click does. */
export function clickOnEnter(event: JQuery.KeyDownEvent) {
  if (event.key !== 'Enter' || event.target !== event.currentTarget) return;
  event.preventDefault();
  // click outside the digest of this event, as a pointer would
  setTimeout(() => event.target.click());
}
