import { textTypes } from '../constants/texts';
import type { TextType } from '../records';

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
 * For text between tags; a text that is escaped already stays as it is. Quotation marks come out plain:
 * the result never belongs into an attribute.
 */
export const escapeHtml = (text: unknown): string =>
  unescapeHtml(text).replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/** For texts and values of attributes alike, character by character: what is escaped already is escaped again. */
export const escapeMarkup = (text: string): string => text.replace(/[&<>"']/g, (character) => entityOf[character]);

/** For people's text in templates: it never becomes an expression of the screen framework. */
export const escapeHtmlAndAngular = (text: unknown): string => escapeHtml(toText(text).replaceAll('{{', '[[').replaceAll('}}', ']]'));

/** For a text that stands for itself as the replacement of a pattern. */
export const escapeRegExpReplacement = (text: string | null | undefined): string => (text ?? '').replaceAll('$', '$$$$');

export interface ConfirmationEmailTemplate {
  title: string;
  text: string;
  textType: TextType;
}

/** The mail that confirms a form: the success page, then a summary of the answers. */
export const getDefaultFormConfirmationEmailTemplate = (translate: (translationId: string) => string): ConfirmationEmailTemplate => ({
  title: '${SuccessPageTitle}',
  text: `# \${SuccessPageTitle}\n\${SuccessPageContent}\n\n# ${translate('CHECKOUT.SUMMARY')}\n\${FormSummary}`,
  textType: textTypes.MARKDOWN,
});

/** Finds "${Name}"; the name is the first group. */
export const getConfirmationEmailTemplatePlaceholderRegex = (): RegExp => /\$\{([^}]{1,500})\}/g;
