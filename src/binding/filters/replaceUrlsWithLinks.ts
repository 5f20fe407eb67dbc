import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { isSafeLink } from '../../shared/urls';
import { escapeTyped, unescapeHtml } from '../../shared/utils/html';
import { escapeAttribute } from '../utils/escapeAttribute';
import { isInTagOrLink } from './markupPieces';

/** Replaces matches only outside of tags and links. */
function replaceBehindTags(html: string, pattern: RegExp, replace: (match: string) => string): string {
  const start = Math.max(html.lastIndexOf('<'), html.lastIndexOf('>')) + 1;
  return html.slice(0, start) + html.slice(start).replace(pattern, replace);
}

/** Removes punctuation after a URL, but keeps the ";" of "&amp;". */
function trimPunctuation(url: string): string {
  // This is a loop, because a regular expression anchored at the end has quadratic runtime for long punctuation.
  let end = url.length;
  while (end > 0 && '.,:!?;'.includes(url[end - 1]) && !/&\w{1,6};$/.test(url.slice(Math.max(0, end - 8), end))) end -= 1;
  return url.slice(0, end);
}

const phoneNumber = /(^|\s)(\+(?:\d ?){6,14}\d)(?=$|\s)/g;

function linkFirstPhoneNumber(html: string): string {
  const isTaken = isInTagOrLink(html);
  const found = [...html.matchAll(phoneNumber)].find(({ index }) => !isTaken(index));
  if (!found) return html;
  const [{ length }, before, number] = found;
  return `${html.slice(0, found.index)}${before}<a href="tel:${number}">${number}</a>${html.slice(found.index + length)}`;
}

module('kelbro.utils').filter(
  'replaceUrlsWithLinks',
  inject(['TavrinUrlService'], ({ getURLRegExpString, getEmailRegExpString, getAttributesForLink }) => {
    const urlPattern = new RegExp(`(?:(?<![a-z])[a-z]+:)?${getURLRegExpString()}`, 'gim');
    const emailPattern = new RegExp(getEmailRegExpString(), 'gim');

    function linkUrl(match: string): string {
      // a URL in angle brackets ends at the closing one
      const text = trimPunctuation(match.split(/&[lg]t;/)[0]);
      const url = unescapeHtml(text);
      if (!isSafeLink(url)) return match;
      const { href, target } = getAttributesForLink({ url: /^www\./i.test(url) ? `https://${url}` : url });
      const opening = `<a href="${escapeAttribute(href)}" rel="noreferrer" ${target ? `target="${target}"` : ''}>`;
      return `${opening}${text}</a>${match.slice(text.length)}`;
    }
    const linkEmail = (match: string) => `<a href="${escapeAttribute(`mailto:${match}`)}">${match}</a>`;

    return (text: unknown, { htmlIsAlreadyEscaped = false }: { htmlIsAlreadyEscaped?: boolean } = {}) => {
      if (typeof text !== 'string' || !text) return '';
      const html = htmlIsAlreadyEscaped === true ? text : escapeTyped(text);
      const withWebLinks = replaceBehindTags(html, urlPattern, linkUrl);
      return linkFirstPhoneNumber(replaceBehindTags(withWebLinks, emailPattern, linkEmail));
    };
  }),
);

/** Renders plain text with links. All markup in the text is escaped, so links with custom URL schemes need no sanitizer. */
module('kelbro.utils').filter(
  'linkedText',
  inject(['$sce', 'replaceUrlsWithLinksFilter'], ($sce, replaceUrlsWithLinks) => (text) => $sce.trustAsHtml(replaceUrlsWithLinks(text))),
);
