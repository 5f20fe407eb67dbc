/** Why a dialog or pop-up closes. Compared for equality only. */
export const reasonsToCloseDialog = {
  clickOutside: 'click outside',
  escKeyPress: 'escape key pressed',
  stateChange: 'state change',
  cancelButtonClicked: 'cancel button clicked',
  submitButtonClicked: 'submit button clicked',
  submitShortcut: 'submit shortcut',
  backButtonClicked: 'back button clicked',
  swipeToDismiss: 'swipe to dismiss',
  toggleButtonClicked: 'toggle button clicked',
  toggleButtonDestroyed: 'toggle button destroyed',
  inlineContainerDestroyed: 'inline container destroyed',
  replacedDetailsDialogs: 'replaced details dialogs',
} as const;

/** These close a form or its success page even when it is not cancelable. */
export const formCloseReasons = {
  pageLeft: 'formView: page left',
  restart: 'internal restart form',
  /** After a failed submission. */
  startAgain: 'internal start again',
} as const;
