/** Shared by the dialogs for one reminder and for those of a field, of which only the first belongs to the start of the app. */
export const defaultOffset = '1 day';
export const isMode = (mode: unknown) => mode === 'add' || mode === 'change';
