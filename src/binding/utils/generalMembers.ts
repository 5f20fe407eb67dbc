/*
 * Builds the object of small helpers: checks on dates and elements, text and path helpers, and
 * promise chains. The chains use `$q`, so that their callbacks run within AngularJS's digest.
 * Other services are fetched from the injector only when a member needs them, so creating this
 * object does not create them.
 */
import { v4 } from 'uuid';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { getOccurrenceKey, isVirtualOccurrence } from '../../shared/utils/entries/occurrences';
import { isFoundBy } from '../../shared/utils/foldText';
import { escapeHtml } from '../../shared/utils/html';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { SmallUtils } from '../contracts';
import { isAttributeTruthy } from './attributes';
import { getNamespaceEventsFn } from './eventNames';

const numberArrayParameters = {
  start: { type: 'number', default: 0 },
  length: { type: 'number', customCheck: (length: number) => length >= 0 },
} as const;

/** Messages for the connection's status codes. Any other status is a server error. */
const connectionTexts: Record<number, string> = { 408: 'CONNECTION.TIMEOUT', [-1]: 'CONNECTION.OFFLINE' };

export default inject(['$injector', '$q'], ($injector, $q) => {
  const members: SmallUtils & { getNamespaceEventsFn: typeof getNamespaceEventsFn } = {
    debounceValueForReloadingViewsAfterFilterChanged: 500,
    getNamespaceEventsFn,
    isAttributeTruthy,

    isSaturday: (date) => date.isoWeekday() === 6,
    isSunday: (date) => date.isoWeekday() === 7,
    createUUID: () => v4(),
    capitaliseFirstLetter: (text) => text.charAt(0).toUpperCase() + text.slice(1),
    // Removes a single slash at the end: `a/b/` becomes `a/b`, and `/` becomes an empty string.
    normalizePath: (path) => path.replace(/\/$/, ''),
    anyStringMatches: (texts, query) => texts.some((text) => isFoundBy(query, text)),
    // A regular expression needs the `g` flag here, or `matchAll` throws.
    matchAll: (text, pattern) => [...text.matchAll(pattern)],

    selfOrClosest(element, selector) {
      const wrapped = jQuery<HTMLElement>(element);
      return selector ? wrapped.closest(selector) : wrapped;
    },
    // True on mobile if a range is selected, or if the caret stands inside the input or editable
    // element that the event is for. Without a selection it is false.
    isTextContextMenuEvent(event) {
      const selection = document.getSelection();
      if (!$injector.get('tavrinIsOnMobile') || !selection) return false;
      if (selection.type !== 'Caret') return selection.type === 'Range';
      const { target } = event as { target: HTMLElement };
      const isText = ['INPUT', 'TEXTAREA'].includes(target.nodeName) || target.isContentEditable;
      return Boolean(isText && target.contains(selection.anchorNode));
    },
    // `offsetParent` is null for an element in a hidden subtree, but also for one with a fixed
    // position. A missing element counts as not displayed.
    isElementDisplayed: (element) => Boolean(jQuery<HTMLElement>(element ?? [])[0]?.offsetParent),

    startPerformanceTest(label) {
      const started = performance.now();
      return (value) => {
        console.info(label, 'took', performance.now() - started, 'ms', '(result was', value ? 'truthy' : 'falsy', ')');
        return value;
      };
    },

    // A start of 3 and a length of 2 give [3, 4]; a length of 0 gives an empty array.
    createNumberArray(parameters) {
      const { start, length } = validateParameters(parameters, numberArrayParameters);
      return Array.from({ length }, (_, index) => start + index);
    },

    // Calls `fn` again after each rejection until the retries are used up, without a pause: 2
    // retries allow 3 calls. The last error is passed on.
    executePromiseFn<Result>({ fn, retries = 0 }: { fn: () => PromiseLike<Result>; retries?: number }) {
      const run = (retriesLeft: number): angular.IPromise<Result> =>
        $q.when(fn()).catch((error) => (retriesLeft > 0 ? run(retriesLeft - 1) : $q.reject(error)));
      return run(retries);
    },
    // Each step starts after the previous one has resolved and does not receive its result. A
    // rejection skips the remaining steps. The promise resolves with the last step's result, or
    // undefined for an empty list.
    waterfall: (steps) => steps.reduce((previous, step) => previous.then(() => step()), $q.resolve<unknown>(undefined)),

    isVirtualOccurrence,
    getUniqueKeyForVirtualOccurrence: getOccurrenceKey,

    stringifyConnection({ status }) {
      if (status === 200) return '';
      return $injector.get('$translate').instant(connectionTexts[status] ?? 'CONNECTION.SERVICE_UNAVAILABLE');
    },

    // If `$sanitize` throws on the markup, the whole input is shown as escaped text instead.
    sanitizeHTML(html) {
      if (html == null || html === '') return '';
      try {
        return $injector.get('$sanitize')(html);
      } catch {
        return escapeHtml(String(html));
      }
    },
  };
  return members;
});
