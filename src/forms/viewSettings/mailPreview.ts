/*
 * Turns a title or text of the confirmation email into HTML for a preview. Placeholders are first
 * swapped for numbered marks, the remaining text is converted according to its type, and the marks
 * are then replaced by success page content or highlighted names. Sanitizing comes last, so it
 * covers the inserted content too.
 */
import { textTypes } from '../../shared/constants/texts';
import type { TextType } from '../../shared/records';
import { escapeMarkup, getConfirmationEmailTemplatePlaceholderRegex } from '../../shared/utils/html';
import type { FormSuccessPage } from '../contracts';

interface PreviewContext {
  successPage: FormSuccessPage;
  questionTitles: ReadonlySet<string | undefined>;
  markdownToHtml(markdown: string): string;
  sanitize(html: string): string;
  translate(id: string): string;
}

const markerClass = 'tavrin-form-view-confirmation-mail-placeholder';

/** Renders a title or text of the confirmation email as sanitized HTML, with its placeholders filled in or marked. */
export function previewMailText(text: string | undefined, textType: TextType | undefined, context: PreviewContext): string {
  const { successPage, questionTitles, markdownToHtml, sanitize, translate } = context;
  // An empty text is previewed as a translated hint to enter one.
  if (!text) return escapeMarkup(translate('CONTROLS.TEXTFIELD.ENTER_A_TEXT'));

  function toHtml(source: string, type: TextType | undefined) {
    if (type === textTypes.MARKDOWN) return markdownToHtml(source);
    // Escaping must come before the line breaks are inserted, or the br tags would show up as
    // text. A missing type is treated as plain text.
    return type === textTypes.HTML ? source : escapeMarkup(source).replaceAll('\n', '<br>');
  }

  function fillIn(name: string) {
    if (name === 'SuccessPageTitle') return escapeMarkup(successPage.title);
    if (name === 'SuccessPageContent') return toHtml(successPage.text, successPage.textType);
    if (name === 'FormSummary') return `<span class="${markerClass}">${escapeMarkup(translate('CHECKOUT.SUMMARY'))}</span>`;
    if (questionTitles.has(name)) return `<span class="${markerClass}">${escapeMarkup(name)}</span>`;
    return `<span class="${markerClass} tavrin-color-dangerzone" title="${escapeMarkup(translate('ERRORS.NOT_FOUND.NAME'))}">${escapeMarkup(name)}</span>`;
  }

  // Leave out the placeholders during the conversion, which would escape their names and read two dollar signs as a formula.
  const names: string[] = [];
  // push returns the new length, so the first name gets the mark 0 and is found again as names[0].
  // The private-use characters around the number pass through escaping unchanged.
  const masked = text.replace(
    getConfirmationEmailTemplatePlaceholderRegex(),
    (_whole, name: string) => `\ue000${names.push(name) - 1}\ue001`,
  );
  return sanitize(toHtml(masked, textType).replace(/\ue000(\d+)\ue001/g, (_whole, index: string) => fillIn(names[Number(index)] ?? '')));
}
