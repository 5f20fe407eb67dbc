/*
 * Keeps outdated addresses reachable by declaring states that have no screen and only redirect.
 * `declareLegacyStates` registers the fixed pairs from the table first, then one state that picks
 * its target from the URL fragment at the time of the transition.
 */
import type { Transition } from '@uirouter/angularjs';
import type { TypedStateProvider } from '../../framework/states';
import { serviceSettings } from '../serviceSettings';

/** Matches the fragment of an old link to the documentation. */
const documentationEntry = /^\/lists\/([a-zA-Z0-9_-]+)\/sections\/([a-zA-Z0-9_-]+)\/entries\/([a-zA-Z0-9_-]+)\??.*$/;

/** Redirects from old URLs to the states that replace them. The parameters keep their names. */
const movedStates = [
  ['list-redirect-legacy', '/collections-redirect/:listShortId?hide&iframesource', 'list'],
  ['list-view-legacy', '/collections/:listShortId/views/:v?hide&iframesource&dockLeft&dockRight', 'list'],
  ['entry-redirect-legacy', '/collections/:listShortId/entries/:entryAllId', 'list.entry'],
  ['list-view-entry-legacy', '/collections/:listShortId/views/:v/entries/:entryAllId', 'list.entry'],
  ['user-assignments-entry-legacy', '/my-team/entries/:listShortId/:entryAllId?assignedToUserId', 'list.entry'],
  ['user-calendar-entry-legacy', '/calendar/entries/:listShortId/:entryAllId', 'list.entry'],
  ['user-favorites-entry-legacy', '/my-favorites/entries/:listShortId/:entryAllId?filterByTagId', 'list.entry'],
] as const;

/** Keeps the URLs in old e-mails and bookmarks working. */
export function declareLegacyStates($stateProvider: TypedStateProvider) {
  // The router hands the matched parameters on to the target: `/collections/abc/entries/7` opens
  // `list.entry` with `listShortId` "abc" and `entryAllId` "7".
  for (const [name, url, redirectTo] of movedStates) $stateProvider.state(name, { url, redirectTo });

  $stateProvider.state('knowledgebase-redirect-legacy', {
    url: '/{name:(?:documentation|knowledgebase)}',
    // The fragment `/lists/abc/sections/s1/entries/42?x=1` gives "abc" and "42"; the section is
    // skipped. Without a match, the empty array leaves both values undefined, so the documentation
    // list opens instead.
    redirectTo(transition: Transition) {
      const [, listShortId, , entryAllId] = documentationEntry.exec(transition.params()['#'] ?? '') ?? [];
      return entryAllId
        ? { state: 'list.entry', params: { listShortId, entryAllId } }
        : { state: 'list', params: { listShortId: serviceSettings.documentationListShortId } };
    },
  });
}
