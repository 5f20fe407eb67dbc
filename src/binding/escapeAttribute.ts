import { escapeHtml } from '../shared/utils/html';

/** For a value between double quotes; what is escaped already stays as it is. */
export const escapeAttribute = (value: string): string => escapeHtml(value).replaceAll('"', '&quot;');
