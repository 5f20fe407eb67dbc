import { escapeHtml } from '../../shared/utils/html';

/** Escapes a value for use between double quotes. Existing entities are not escaped again. */
export const escapeAttribute = (value: string): string => escapeHtml(value).replaceAll('"', '&quot;');
