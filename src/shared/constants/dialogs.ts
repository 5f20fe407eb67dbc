/** The reasons for closing a dialog or pop-up. They are only compared, never displayed. */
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
  listLost: 'list lost',
  recordRemoved: 'record removed',
  removedByUser: 'removed by the user',
} as const;

/** These reasons close a form or its success page even if it cannot be cancelled. */
export const formCloseReasons = {
  pageLeft: 'formView: page left',
  restart: 'internal restart form',
  /** used after a failed submission */
  startAgain: 'internal start again',
} as const;
