/**
 * Shared by the dialogs for a single reminder and for the default reminder of a field. Only the first one is loaded with the first
 * screen, so this is a separate file.
 */
export const defaultOffset = '1 day';
export const isMode = (mode: unknown) => mode === 'add' || mode === 'change';
