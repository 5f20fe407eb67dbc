/** Scope events that both editors for formula fields emit to their dialog. */

/** Emitted with `{ code, message }` while the formula is invalid or incomplete. */
export const formulaErrorEvent = 'tavrin-formula-editor-error-state-changed';

/**
 * Emitted when the editor has replaced the stored formula by one with the current field names, which does not count as a change by
 * the user.
 */
export const formulaReadEvent = 'tavrin-formula-editor-formula-read';
