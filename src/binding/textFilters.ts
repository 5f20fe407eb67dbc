/*
 * Makes text helpers available to templates as AngularJS filters. Most come from shared code, and
 * the two written here tolerate null.
 */
import { escapeRegExp, upperFirst } from 'lodash-es';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { getLabelColors } from '../shared/utils/colors';
import { formatSubentryPath } from '../shared/utils/entries/subentryPaths';
import { escapeHtml } from '../shared/utils/html';
import { getMentionUsernameRegex } from '../shared/utils/names';
import { getReadableFileSize } from '../shared/utils/numbers';
import { shorten } from '../shared/utils/text';
import { labelled } from './utils/labelled';

/** Highlights mentions in a text. The result is inserted as HTML, so the text is sanitized first. */
function highlightMentions(text: string | null | undefined, { htmlIsAlreadyEscaped = false } = {}): string {
  const html = htmlIsAlreadyEscaped === true ? (text ?? '') : escapeHtml(text ?? '');
  // The capturing group keeps the tags in the split, at odd indexes: "a <b>x</b>" gives "a ",
  // "<b>", "x", "</b>" and "".
  const mention = getMentionUsernameRegex();
  // leave tags unchanged, even if a URL in them contains a user name
  return html
    .split(/(<[^>]*>)/)
    .map((part, index) => (index % 2 ? part : part.replace(mention, '<b>$&</b>')))
    .join('');
}

/**
 * Splits at blanks, underscores, hyphens and changes from lower to upper case: "fooBar_baz"
 * becomes "Foo Bar Baz".
 */
const startCase = (text: string | null | undefined): string =>
  (text ?? '')
    .replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2')
    .split(/[\s_-]+/)
    .filter(Boolean)
    .map(upperFirst)
    .join(' ');

/**
 * AngularJS runs a filter again only when its inputs change, so the result must depend on the
 * arguments alone.
 */
const pure = (filter: (...values: never[]) => unknown) => inject([], () => filter);

module('kelbro.utils')
  .filter('labelled', pure(labelled))
  .filter('shorten', pure(shorten))
  .filter('highlightMentions', pure(highlightMentions))
  .filter('escapeRegExp', pure(escapeRegExp))
  .filter('subentriesPath', pure(formatSubentryPath))
  .filter('labelColors', pure(getLabelColors))
  .filter('startCase', pure(startCase))
  .filter('filesize', pure(getReadableFileSize));
