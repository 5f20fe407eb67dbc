/** Scope events that the two editors of formula fields send up to their dialog. */

/** With `{ code, message }` while the formula is known to be wrong or incomplete. */
export const formulaErrorEvent = 'tavrin-formula-editor-error-state-changed';

/** With the stored formula in today's field names, which the editor has put into the field: that is no change by the user. */
export const formulaReadEvent = 'tavrin-formula-editor-formula-read';
