/*
 * Follows two lists for a root entry: the blocks that refer to it, and the blocks that contain its
 * title as plain text. The linked ones pass through a search that can narrow them, and its result
 * feeds their panel; the unlinked ones go to their panel directly. Both are derived from the root
 * entry, and the panels pass on nothing while they are collapsed. Unlinked mentions can be turned
 * into references in a single transaction.
 */
import { debounce } from 'lodash-es';
import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { paginate } from '../../binding/paginate';
import { computed, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { ListEntry, Uuid } from '../../shared/records';
import { findUnlinkedMention, getRegexToFindUnlinkedMentions } from '../../shared/utils/entries/noteReferences';

const SEARCH_DELAY_MS = 300;
/** The number of references added to a panel at a time, since each is an editor of its own. */
const REFERENCES_AT_ONCE = 20;
/** Longer texts are hardly ever mentioned word for word, and would need a huge regular expression. */
const LONGEST_MENTION = 500;
const distinct = { distinctUntilChanged: true };

function makePanel(scope: angular.IScope, uuids$: Observable<Uuid[]>) {
  const isCollapsed$ = ObservableValue(true);
  // A collapsed panel gets an empty list, so no editors are created for it until it is opened.
  const listed$ = computed(scope, [uuids$, isCollapsed$], (uuids, isCollapsed) => (isCollapsed ? [] : uuids));
  return {
    isCollapsed$,
    toggle: () => isCollapsed$.setValue(!isCollapsed$.getValue()),
    ...paginate(scope, listed$, REFERENCES_AT_ONCE),
  };
}

/** Finds the blocks that refer to the root, and those that mention its title without a reference. */
export function followReferences($injector: Injector, scope: angular.IScope, rootEntry$: Observable<ListEntry | null>) {
  const entries = $injector.get('QuilloryEntriesService');
  const TavrinStore = $injector.get('TavrinStore');
  const lucene = $injector.get('TavrinLuceneService');
  const { connectedListEntries$ } = entries;
  const toUuids = (found: ListEntry[]) => found.map(({ uuid }) => uuid);

  // The root is updated with every change of the connected entries.
  const linkedUuids$ = computed(scope, [rootEntry$], (root) => toUuids(entries.findAll(root && entries.getReferrerUuids(root))), distinct);

  /* --------------------------------------------------------------------------- search */

  const linkedReferencesSearchQuery$ = ObservableValue<string | null>('');
  const filteredUuids$ = ObservableValue<Uuid[]>([]);
  const searchState$ = ObservableValue<'idle' | 'running' | 'failed'>('idle');
  const linkedReferencesHighlightTerms$ = ObservableValue<string[]>([]);
  // Number of the search started last. An answer counts if its own number still matches.
  let latestSearch = 0;

  async function findMatching(text: string, listId: number, restrictToEntryUUIDs: Uuid[]) {
    const query = await lucene.parseQueryString(text);
    const { matchedEntries } = await TavrinStore.entries({ listId }).luceneSearchSubentries({ query, restrictToEntryUUIDs });
    const matches = Object.values(matchedEntries).flat();
    // A match may lie in a block nested below a reference, so its ancestors count too. If
    // reference A contains B and B matches, the set holds B and A, and the filter keeps A.
    // Filtering the given uuids also preserves their order.
    const withAncestors = new Set(matches.flatMap((match) => [match.uuid, ...entries.getParentUuids(match)]));
    return { uuids: restrictToEntryUUIDs.filter((uuid) => withAncestors.has(uuid)), terms: lucene.getHighlightTermsForQuery(query) };
  }

  async function search() {
    // If search 1 is still waiting when search 2 starts, `latestSearch` is 2, and the late answer
    // of search 1 is dropped instead of overwriting the newer one.
    const own = ++latestSearch;
    const [text, uuids, root] = [linkedReferencesSearchQuery$.getValue()?.trim(), linkedUuids$.getValue(), rootEntry$.getValue()];
    searchState$.setValue('running');
    try {
      // Without a search text, all linked blocks are shown with no highlight terms, and no request
      // is made.
      const found = text && root && uuids.length > 0 ? await findMatching(text, root.listId, uuids) : { uuids, terms: [] };
      if (own !== latestSearch) return;
      filteredUuids$.setValue(found.uuids);
      linkedReferencesHighlightTerms$.setValue(found.terms);
      searchState$.setValue('idle');
    } catch (error) {
      console.warn('The references could not be searched.', error);
      // After a failure the previous results stay in place. An outdated search that fails does not
      // touch the state of the newer one.
      if (own === latestSearch) searchState$.setValue('failed');
    }
  }
  const searchSoon = debounce(search, SEARCH_DELAY_MS);
  // Typing waits for a pause, while clearing the text or a change of the linked blocks searches at
  // once. A delayed search that still follows reads the values of that moment. Cancelling keeps it
  // from running after the scope has ended.
  onScopeEnd(
    scope,
    linkedUuids$.stream(search),
    linkedReferencesSearchQuery$.onChange((text) => (text ? searchSoon() : search())),
    searchSoon.cancel,
  );

  /* ------------------------------------------------------------------------- unlinked */

  /** Results for entries already checked for this title. A change creates new records only for the changed entries. */
  let known = { title: '', mentions: new WeakMap<ListEntry, boolean>() };
  function mentions(entry: ListEntry, pattern: RegExp) {
    let isMention = known.mentions.get(entry);
    // False is a valid cached answer, so only undefined leads to a check.
    if (isMention === undefined) {
      isMention = Boolean(findUnlinkedMention(entries.getText(entry), pattern));
      known.mentions.set(entry, isMention);
    }
    return isMention;
  }

  function findUnlinked(root: ListEntry | null) {
    const title = root ? entries.getText(root).trim() : '';
    if (!root || !title || title.length > LONGEST_MENTION) return [];
    // The cached answers hold for one title, so a new title starts with an empty map.
    if (known.title !== title) known = { title, mentions: new WeakMap() };
    const pattern = getRegexToFindUnlinkedMentions(title);
    // The first parent is the page. A root without parents is a page itself.
    const ownPageUuid = entries.getParentUuids(root)[0] ?? root.uuid;
    const linked = new Set(entries.getReferrerUuids(root));
    // Pages have no parent and fall back to the own page, which rules them out along with the
    // blocks next to the root. For a root on page P, a block with parents [P, X] is skipped, and
    // one with [Q] is a candidate unless it already refers to the root.
    const isCandidate = (entry: ListEntry) => (entries.getParentUuids(entry)[0] ?? ownPageUuid) !== ownPageUuid && !linked.has(entry.uuid);
    return toUuids(connectedListEntries$.getValue().filter((entry) => isCandidate(entry) && mentions(entry, pattern)));
  }
  const unlinkedUuids$ = computed(scope, [rootEntry$], findUnlinked, distinct);

  async function connectAllUnlinkedReferences() {
    // Both are read before the first wait, so changes made by the transaction do not alter what is
    // being replaced.
    const [listEntryToReference, unlinked] = [rootEntry$.getValue(), entries.findAll(unlinkedUuids$.getValue())];
    if (!listEntryToReference) return;
    const { replaceDisplayStringWithReference } = $injector.get('OutlineService');
    await TavrinStore.runInTransaction(({ transactionId }) =>
      Promise.all(unlinked.map((listEntry) => replaceDisplayStringWithReference({ listEntry, listEntryToReference, transactionId }))),
    );
  }

  return {
    linkedUuids$,
    unlinkedUuids$,
    linked: makePanel(scope, filteredUuids$),
    unlinked: makePanel(scope, unlinkedUuids$),
    linkedReferencesSearchQuery$,
    linkedReferencesHighlightTerms$,
    searchState$,
    connectAllUnlinkedReferences,
  };
}
