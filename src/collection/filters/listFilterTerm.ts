/*
 * Turns saved filter JSON into editable terms and back. A term joins a field, a comparison and the
 * values to compare with. A tree node joins terms under one operator and may hold one child node,
 * so a filter is a chain of nested nodes. Loading runs down that chain and builds the terms from
 * the fields it is given; saving walks the same way and restores the same shape. Which values
 * belong to a term is decided by the filterKeys of its field's category, through
 * ListFilterService.
 */
import { cloneDeep, isArray, isPlainObject, isString, pick, uniqueId } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ElementCategory, FilterNode, FilterTerm, ListElement } from '../../shared/records';
import type {
  AnyElement,
  ListFilterOperator,
  ListFilterTermClass,
  ListFilterTermModus,
  ListFilterTerm as Term,
  ListFilterTermTreeNode as TreeNode,
} from '../contracts';

/** Properties that are added to a loaded term for its editor. */
const displayKeys = ['filterPersonsObjects', 'filterReferencesObjects', 'ancestor'];

/**
 * Tells whether a value makes a term take effect. Any number counts, even 0, as do non-empty
 * strings, arrays and plain objects. Null, booleans, '', [] and {} do not.
 */
const restricts = (value: unknown) =>
  typeof value === 'number' || ((isString(value) || isArray(value) || isPlainObject(value)) && Object.keys(value as object).length > 0);

const equalOrBothMissing = <Value extends { equals(other: unknown): boolean }>(one: Value | null, other: Value | null) =>
  one && other ? one.equals(other) : !one && !other;

module('tavrin.collection')
  .factory(
    'ListFilterTerm',
    inject(['ListFilterService', 'ListFilterTermModus', 'TavrinStore'], (ListFilterService, ListFilterTermModus, TavrinStore) => {
      class ListFilterTerm {
        /**
         * Unique within the running page only, and not among the properties that serializeToJSON
         * names.
         */
        id = uniqueId('list-filter-term-');
        element: ListElement | AnyElement;
        elementcategory: ElementCategory;
        MODI: readonly ListFilterTermModus[];
        /**
         * Null if the category offers no comparisons, as for Date.
         */
        modus: ListFilterTermModus | null;
        /**
         * Set in the constructor. No method of this class works it out again when values are
         * changed later.
         */
        active: boolean;
        negated: boolean;

        constructor(
          element: ListElement | AnyElement,
          options?: object | null,
          modus?: ListFilterTermModus | null,
          negated: boolean = false,
        ) {
          if (!element) throw new Error('ListFilterTerm requires a listElement to be passed as the first argument to its constructor');
          this.element = element;
          // The category must be in the map, because the next line reads its name and would throw
          // on undefined.
          this.elementcategory = TavrinStore.getEcMap()[element.elementcategory];
          this.MODI = ListFilterService.getModiForElementcategory(this.elementcategory);
          // A comparison that the category does not offer is replaced by the default: CONTAINS on
          // a Checkbox field becomes EQUALS. The match is made by equals, so the term holds the
          // instance from its own MODI list.
          this.modus = this.MODI.find((offered) => offered.equals(modus)) ?? this.MODI[0] ?? null;
          const values = Object.values(ListFilterService.getFilterableProperties(options ?? {}, this.elementcategory));
          // Comparisons such as EMPTY need no value, so their terms are active from the start.
          // Others wait for a value that restricts.
          this.active = Boolean(this.modus?.alwaysActive) || values.some(restricts);
          this.negated = Boolean(negated);
          // Comes last, so an option with the name of a property set above would win over it.
          Object.assign(this, options);
        }

        /** Returns null if the field no longer exists. */
        static deserializeFromJSON({ termAsJSON, listElements }: { termAsJSON: FilterTerm; listElements: readonly ListElement[] }) {
          const { elementId, modus: modusAsJSON, negated } = termAsJSON;
          const { filterAllElements } = ListFilterService;
          // The pseudo field for all fields is not looked up in the list of fields, so it is
          // compared first.
          const element = filterAllElements?.id === elementId ? filterAllElements : listElements.find(({ id }) => id === elementId);
          if (!element) return null;
          // Only filter keys and display keys are taken over, which keeps other saved properties
          // from overwriting the term's own ones in the constructor.
          const options = {
            ...ListFilterService.getFilterableProperties(termAsJSON, TavrinStore.getEcMap()[element.elementcategory]),
            ...pick(termAsJSON, displayKeys),
          };
          // The deep copy keeps later edits of the term from changing the loaded JSON.
          return new ListFilterTerm(element, cloneDeep(options), ListFilterTermModus.deserializeFromJSON({ modusAsJSON }), negated);
        }

        serializeToJSON(): FilterTerm {
          // Values are copied deeply, so the result does not change with the term afterwards.
          // Display properties are written only if the category names them among its filterKeys.
          return {
            elementId: this.element.id,
            modus: this.modus ? this.modus.serializeToJSON() : null,
            negated: this.negated,
            ...cloneDeep(ListFilterService.getFilterableProperties(this, this.elementcategory)),
          };
        }

        /** The copy has the same id, and shares the field, its category and the comparisons. */
        clone() {
          // The constructor is not run, because it would assign a new id and work out active
          // again. The remaining values are copied deeply, so editing them in the copy leaves this
          // term as it is.
          const { element, elementcategory, MODI, modus, ...own } = this;
          return Object.assign(Object.create(ListFilterTerm.prototype), cloneDeep(own), { element, elementcategory, MODI, modus });
        }

        equals(other: unknown) {
          if (!(other instanceof ListFilterTerm)) return false;
          // The id is left out of the comparison, since two terms built from the same JSON get
          // different ones.
          const [strings, otherStrings] = [this, other].map((term) => ListFilterService.getTermStringsForTerm(term as Term));
          return (
            other.element.id === this.element.id &&
            other.elementcategory.id === this.elementcategory.id &&
            equalOrBothMissing(this.modus, other.modus) &&
            strings.length === otherStrings.length &&
            strings.every((text, index) => text === otherStrings[index]) &&
            other.active === this.active &&
            other.negated === this.negated
          );
        }
      }
      return ListFilterTerm as ListFilterTermClass;
    }),
  )

  .factory(
    'ListFilterTermTreeNode',
    inject(['ListFilterOperators', 'ListFilterTerm'], (ListFilterOperators, ListFilterTerm) => {
      type Parameters = { nodeAsJSON: FilterNode; listElements: readonly ListElement[] };
      const operators = Object.values(ListFilterOperators);

      // One level of a filter: an operator, the terms it joins, and optionally a nested level with
      // an operator of its own.
      class ListFilterTermTreeNode {
        OPERATORS = ListFilterOperators;

        constructor(
          public operator: ListFilterOperator = ListFilterOperators.AND,
          public terms: Term[] = [],
          public child: TreeNode | null = null,
          /** Terms on fields that are archived, or that the user may not see. They are stored again, but not applied here. */
          public hiddenTerms: readonly FilterTerm[] = [],
        ) {}

        static deserializeFromJSON({ nodeAsJSON, listElements }: Parameters): ListFilterTermTreeNode {
          // A node is recognised by which operator's serverName it has as a key. The first match
          // in the order of ListFilterOperators is used.
          const operatorIn = (node?: FilterNode) => operators.find(({ serverName }) => node?.[serverName]);
          const operator = operatorIn(nodeAsJSON);
          // A missing or unknown operator gives an empty AND node, so an unfiltered list needs no
          // special case.
          if (!operator) return new ListFilterTermTreeNode();

          const body = nodeAsJSON[operator.serverName]!;
          const terms: Term[] = [];
          const hiddenTerms: FilterTerm[] = [];
          for (const termAsJSON of (body.TERMS ?? []) as (FilterTerm | null)[]) {
            // Null entries are dropped for good. Terms whose field is not found are kept as raw
            // JSON instead, and so survive the next save.
            if (!termAsJSON) continue;
            const term = ListFilterTerm.deserializeFromJSON({ termAsJSON, listElements });
            if (term) terms.push(term);
            else hiddenTerms.push(termAsJSON);
          }
          // The child has no key of its own: its operator sits beside TERMS in the body. With the
          // server names AND and OR, { AND: { TERMS: [a], OR: { TERMS: [b] } } } gives an AND node
          // with a, whose child is an OR node with b.
          const child = operatorIn(body) ? ListFilterTermTreeNode.deserializeFromJSON({ nodeAsJSON: body, listElements }) : null;
          return new ListFilterTermTreeNode(operator, terms, child as TreeNode | null, hiddenTerms);
        }

        serializeToJSON() {
          const nested = this.child?.serializeToJSON();
          // The child's operator key is spread next to TERMS, which is where deserializeFromJSON
          // looks for it. Hidden terms are written after the visible ones, whatever their order
          // was when loaded.
          return {
            [this.operator.serverName]: { ...nested, TERMS: [...this.terms.map((term) => term.serializeToJSON()), ...this.hiddenTerms] },
          };
        }

        getActiveTerms(): Term[] {
          // Own terms come before those of the child. Hidden terms are not included, as they exist
          // only as JSON.
          return [...this.terms.filter(({ active }) => active), ...(this.child?.getActiveTerms() ?? [])];
        }

        equals(other: unknown) {
          return (
            other instanceof ListFilterTermTreeNode &&
            other.operator.serverName === this.operator.serverName &&
            equalOrBothMissing(this.child, other.child) &&
            other.terms.length === this.terms.length &&
            this.terms.every((term, index) => {
              if (term) return term.equals(other.terms[index]);
              console.error('A filter term was nil.');
              return true;
            })
          );
        }
      }
      return ListFilterTermTreeNode;
    }),
  );
