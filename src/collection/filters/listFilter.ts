/*
 * Registers the class for the filter of a list and a factory for the default filter. A filter
 * holds a chain of nodes, each with its operator, its terms and at most one child. Reading builds
 * the chain from stored JSON; `serializeToJSON` writes it back with unfinished terms,
 * `buildFilterCriteria` writes only the active ones. Adding and removing terms does not notify
 * subscribers, so the caller has to do that afterwards, whereas `setTermTree` and `follow` notify
 * by themselves.
 */
import { isEqual, partition } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { FilterTree, ListElement, ListFilter as ListFilterRecord } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import type { AnyElement, ListFilterTerm as Term, ListFilterTermTreeNode as TreeNode } from '../contracts';

type JSONParameters = { filterAsJSON: Partial<ListFilterRecord> | null | undefined; listElements: readonly ListElement[] };

/** Returns the nodes of the chain, starting with the outermost one. */
function nodesOf(tree: TreeNode): TreeNode[] {
  // Callers rely on the order: `#cloneTree` builds from the end, and `findTerms` returns outer
  // terms first. The array is never empty, as it starts with the given node.
  const nodes: TreeNode[] = [];
  for (let node: TreeNode | null = tree; node; node = node.child) nodes.push(node);
  return nodes;
}

module('tavrin.collection')
  .factory(
    'ListFilter',
    inject(
      ['$translate', 'ListFilterService', 'ListFilterTerm', 'ListFilterTermTreeNode'],
      ($translate, ListFilterService, ListFilterTerm, ListFilterTermTreeNode) => {
        class ListFilter {
          /**
           * `declare` creates no field, so a new filter lacks these keys until it is read or
           * cloned.
           */
          declare id?: number;
          declare shortId?: string;
          declare uuid?: string;
          name: string;
          /**
           * Kept by hand. Code that changes the `terms` of a node directly has to adjust it too.
           */
          termCount = 0;
          termTree: TreeNode = new ListFilterTermTreeNode();
          #changes = ChangeCallbackMixin();
          /**
           * The written form at the time of reading or of the last `follow`. It stays undefined
           * for new and cloned filters, which therefore count as edited.
           */
          #asRead: Partial<ListFilterRecord> | undefined;

          constructor(
            public listId: number,
            public userId?: number,
            name?: string | null,
            public description: string | null = null,
            public isStatic = false,
            public isPublic = true,
          ) {
            // Only null and undefined get the default name; an empty string is kept. The `||`
            // covers an empty translation.
            this.name = name ?? ($translate.instant('FILTERS.NEW_FILTER') || 'New Filter');
          }

          static deserializeFromJSON({ filterAsJSON, listElements }: JSONParameters) {
            if (!filterAsJSON) return null;
            const { listId, userId, name, description, isPublic, filterTree, id, shortId, uuid } = filterAsJSON;
            // A missing or null id marks the filter as unsaved, while an id of 0 would count as
            // saved.
            const filter = new ListFilter(listId!, userId, name, description, id === undefined || id === null, isPublic);
            if (filterTree) filter.termTree = ListFilterTermTreeNode.deserializeFromJSON({ nodeAsJSON: filterTree, listElements });
            // Counts the outermost node only, with unfinished terms.
            filter.termCount = filter.termTree.terms.length;
            Object.assign(filter, { id: id ?? undefined, shortId, uuid });
            // Has to come last, so that the snapshot contains the tree and the ids. It is taken
            // from the filter instead of the input, so that terms dropped while reading do not
            // count as edits.
            filter.#asRead = filter.serializeToJSON();
            return filter;
          }

          isEdited() {
            // Compares by value, so an edit that has been undone no longer counts.
            return !isEqual(this.#asRead, this.serializeToJSON());
          }

          /** Takes over what others have changed in the stored filter, so that the filter still counts as not edited. */
          follow(stored: ListFilter) {
            const { name, description, isPublic } = stored;
            // Set before `setTermTree` notifies, so that subscribers already see the new state as
            // not edited. The ids and the owner are not taken over, hence `stored` must be the
            // same filter.
            this.#asRead = stored.serializeToJSON();
            Object.assign(this, { name, description, isPublic });
            // Cloned so that later edits here do not reach the terms of `stored`.
            this.setTermTree(stored.clone().termTree);
          }

          /**
           * Returns the function that ends the subscription. The editor calls it before it follows
           * another filter.
           */
          onChange(callback: () => void) {
            return this.#changes.onChange(callback);
          }

          triggerChange() {
            this.#changes.triggerChange();
          }

          filterCriteriaChanged() {
            this.triggerChange();
          }

          /**
           * Without an element, returns the terms of all nodes. They are the filter's own objects,
           * so changing one changes the filter.
           */
          findTerms(element?: Pick<ListElement, 'id'>) {
            return nodesOf(this.termTree)
              .flatMap(({ terms }) => terms)
              .filter((term) => !element || term.element.id === element.id);
          }

          addTerm(element: ListElement | AnyElement) {
            if (element?.id === undefined || element.elementcategory === undefined) {
              console.error('ListFilter::addTerm expects a listElement but got ', element);
              throw new Error('ListFilter: Error (see logs)');
            }
            const term = new ListFilterTerm(element);
            // New terms go to the outermost node. The term is returned so that the caller can
            // check whether it is already active and notify.
            this.termTree.terms.push(term);
            this.termCount += 1;
            return term;
          }

          addTerms(elements: readonly (ListElement | AnyElement)[]) {
            if (!Array.isArray(elements)) throw new TypeError('ListFilter::addTerms expects an array but got ');
            return elements.map((element) => this.addTerm(element));
          }

          removeTerm(term: Term) {
            if (!(term instanceof ListFilterTerm)) throw new TypeError('ListFilter::removeTerm expects a ListFilterTerm but go ');
            for (const node of nodesOf(this.termTree)) {
              // also remove copies of the term
              const [removed, kept] = partition(node.terms, (candidate) => candidate.id === term.id && isEqual(candidate, term));
              node.terms = kept;
              this.termCount -= removed.length;
            }
          }

          removeTerms(terms?: readonly Term[]) {
            // Only a missing argument empties the filter; an empty array removes nothing. The
            // nodes themselves stay in the chain.
            if (terms === undefined) {
              for (const node of nodesOf(this.termTree)) node.terms = [];
              this.termCount = 0;
              return;
            }
            if (!Array.isArray(terms)) throw new TypeError('ListFilter::removeTerms expects an array of ListFilterTerms but got ');
            for (const term of [...terms]) this.removeTerm(term);
          }

          /** Includes unfinished terms. */
          serializeToJSON() {
            const { listId, name, description, isPublic, termTree, userId } = this;
            const record: Record<string, unknown> = {
              listId,
              name,
              description: description || null,
              isPublic,
              filterTree: termTree.serializeToJSON(),
              userId,
            };
            // Keys without a value are left out, so the record of a new filter has no id.
            for (const key of ['id', 'shortId', 'uuid'] as const) if (this[key] !== undefined) record[key] = this[key];
            return record as Partial<ListFilterRecord>;
          }

          #cloneTree({ isApplied = false } = {}): TreeNode {
            // Goes from the innermost node outwards, since a node needs its finished child. For A
            // with child B, B is copied with child null, then A with the copy of B. With
            // `isApplied`, inactive and hidden terms are dropped, but a node left without terms
            // remains.
            return nodesOf(this.termTree).reduceRight<TreeNode | null>(
              (child, { operator, terms, hiddenTerms }) =>
                new ListFilterTermTreeNode(
                  operator,
                  terms.filter(({ active }) => active || !isApplied).map((term) => term.clone()),
                  child,
                  isApplied ? [] : hiddenTerms,
                ),
              null,
            )!;
          }

          /**
           * The copy has neither the subscribers nor the snapshot of the original.
           */
          clone() {
            const { listId, userId, name, description, isStatic, isPublic, id, shortId, uuid, termCount } = this;
            const clone = new ListFilter(listId, userId, name, description, isStatic, isPublic);
            return Object.assign(clone, { id, shortId, uuid, termCount, termTree: this.#cloneTree() });
          }

          /**
           * Ids are not compared, so a saved filter can equal an unsaved one if `isStatic` and the
           * rest agree.
           */
          equals(other: unknown) {
            if (other === this) return true;
            const compared = ['listId', 'name', 'description', 'isPublic', 'isStatic', 'termCount', 'userId'] as const;
            return other instanceof ListFilter && compared.every((key) => other[key] === this[key]) && this.termTree.equals(other.termTree);
          }

          buildFilterCriteria(): FilterTree {
            // Works on a copy, so the unfinished terms stay in the filter for editing.
            return this.#cloneTree({ isApplied: true }).serializeToJSON();
          }

          getActiveTerms() {
            return this.termTree.getActiveTerms();
          }

          getTotal() {
            return this.getActiveTerms().length;
          }

          getActiveTermStrings(element?: Pick<ListElement, 'id'>) {
            return ListFilterService.getActiveTermStringsForTermTreeNode(this.termTree, element);
          }

          getTermTree() {
            return this.termTree;
          }

          /**
           * Takes over the node without copying it. A tree that another filter still uses has to
           * be cloned first, as in `follow`.
           */
          setTermTree(node: TreeNode) {
            this.termTree = node;
            this.termCount = node.terms.length;
            this.triggerChange();
          }
        }
        return ListFilter;
      },
    ),
  )

  .factory(
    'DefaultListFilter',
    inject(['ListFilter'], (ListFilter) => (user, list, listElements) => {
      const filter = new ListFilter(list.id, user?.id, null, null, true, true);
      const primary = listElements.find(({ isPrimary }) => isPrimary);
      // The term has no value yet, so the default filter lets all entries through. Without a
      // primary element it has no terms.
      if (primary) filter.addTerm(primary);
      return filter;
    }),
  );
