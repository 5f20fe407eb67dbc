import { textTypes } from '../constants/texts';
import type { TextType } from '../records';
import type { TextId } from '../textIds';

const entities: Record<string, string> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
  '&#x2F;': '/',
  '&#59;': ';',
};

const entityOf = Object.fromEntries(Object.entries(entities).map(([entity, character]) => [character, entity]));

function toText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value !== undefined && value !== null) {
    console.warn('TavrinControlsShared: Expected argument to be a string. Got', typeof value);
  }
  return '';
}

export const unescapeHtml = (text: unknown): string =>
  toText(text).replace(/&(?:amp|lt|gt|quot|#39|#x2F|#59);/g, (entity) => entities[entity]);

/**
 * Escapes text between tags. Texts that are already escaped stay the same. Quotation marks are not escaped, so never use the result
 * in an attribute.
 */
export const escapeHtml = (text: unknown): string =>
  unescapeHtml(text).replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/** Escapes text between tags as it was typed: "&lt;" is shown as such. Quotation marks are not escaped. */
export const escapeTyped = (text: string): string => escapeHtml(text.replaceAll('&', '&amp;'));

/** Escapes texts and attribute values. Texts that are already escaped are escaped again. */
export const escapeMarkup = (text: string): string => text.replace(/[&<>"']/g, (character) => entityOf[character]);

/** Escapes users' texts for AngularJS templates, so that they are not evaluated as expressions. */
export const escapeHtmlAndAngular = (text: unknown): string => escapeHtml(toText(text).replaceAll('{{', '[[').replaceAll('}}', ']]'));

/** Escapes a text for use as the replacement in `String.replace`. */
export const escapeRegExpReplacement = (text: string | null | undefined): string => (text ?? '').replaceAll('$', '$$$$');

export interface ConfirmationEmailTemplate {
  title: string;
  text: string;
  textType: TextType;
}

/** The default confirmation e-mail of a form: the success page, followed by a summary of the answers. */
export const getDefaultFormConfirmationEmailTemplate = (translate: (translationId: TextId) => string): ConfirmationEmailTemplate => ({
  title: '${SuccessPageTitle}',
  text: `# \${SuccessPageTitle}\n\${SuccessPageContent}\n\n# ${translate('CHECKOUT.SUMMARY')}\n\${FormSummary}`,
  textType: textTypes.MARKDOWN,
});

/** Matches "${Name}". The first group contains the name. */
export const getConfirmationEmailTemplatePlaceholderRegex = (): RegExp => /\$\{([^}]{1,500})\}/g;
