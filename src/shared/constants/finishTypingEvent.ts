/** Dialogs broadcast this scope event before they save, so that editors take over what was typed without pressing Enter. */
export const finishTypingEvent = 'tavrin-finish-typing';
