/*
 * Defines the comparisons a filter term can use, with the label and icon for their plain and
 * negated forms. One shared instance exists per name in MODI, and saved terms refer to it by its
 * serverName alone. Loading looks that name up again, so a comparison survives a round trip
 * through JSON. The class is registered with MODI attached to it, which lets other factories take
 * both from one injectable.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { filterOperators, filterTermModi } from '../../shared/constants/filters';
import type { FilterTermModus } from '../../shared/records';
import type { ListFilterTermModusClass, ListFilterTermModusName } from '../contracts';

class ListFilterTermModus {
  /**
   * A comparison without a separate negated icon shows the same icon in both forms. With
   * alwaysActive, a term takes effect without a value.
   */
  constructor(
    readonly serverName: FilterTermModus,
    readonly translateId: string,
    readonly negatedTranslateId: string,
    readonly icon = 'fa-circle-o',
    readonly negatedIcon = icon,
    readonly alwaysActive = false,
  ) {}

  static deserializeFromJSON({ modusAsJSON }: { modusAsJSON: string | null | undefined }) {
    // Gives null for a missing or unknown name; the term then picks its category's default.
    return Object.values(MODI).find(({ serverName }) => serverName === modusAsJSON) ?? null;
  }

  serializeToJSON() {
    return this.serverName;
  }

  equals(other: unknown) {
    return other instanceof ListFilterTermModus && other.serverName === this.serverName;
  }
}

/**
 * Must stay below the class, which cannot be instantiated before its declaration has run. The
 * function makeModi is hoisted and may follow.
 */
const MODI = makeModi();

function makeModi(): Record<ListFilterTermModusName, ListFilterTermModus> {
  const modus = (serverName: FilterTermModus, text: string, negatedText: string, icon: string, negatedIcon: string, alwaysActive = false) =>
    new ListFilterTermModus(
      serverName,
      `FILTERS.TERM_MODI.${text}`,
      `FILTERS.TERM_MODI.${negatedText}`,
      `tvi tvi-${icon}`,
      `tvi tvi-${negatedIcon}`,
      alwaysActive,
    );
  const { STARTS_WITH, ENDS_WITH, CONTAINS, EQUALS, EMPTY, IN_RANGE, GREATER_OR_EQUAL, LESS_OR_EQUAL, CONTAINS_CURRENT_USER } =
    filterTermModi;
  // Keys and server names can differ: GREATER_THAN is saved as GREATER_OR_EQUAL and labelled
  // accordingly, so its negated form reads "less than".
  return {
    STARTS_WITH: modus(STARTS_WITH, 'STARTS_WITH', 'DOES_NOT_START_WITH', 'starts-with', 'does-not-start-with'),
    ENDS_WITH: modus(ENDS_WITH, 'ENDS_WITH', 'DOES_NOT_END_WITH', 'ends-with', 'does-not-end-with'),
    CONTAINS: modus(CONTAINS, 'CONTAINS', 'DOES_NOT_CONTAIN', 'contains', 'does-not-contain'),
    EQUALS: modus(EQUALS, 'IS_EQUAL', 'IS_NOT_EQUAL', 'is-equal', 'is-not-equal'),
    EMPTY: modus(EMPTY, 'IS_EMPTY', 'IS_NOT_EMPTY', 'is-empty', 'is-not-empty', true),
    IN_RANGE: modus(IN_RANGE, 'IN_RANGE', 'NOT_IN_RANGE', 'is-empty', 'is-not-empty'),
    GREATER_THAN: modus(GREATER_OR_EQUAL, 'IS_GREATER_OR_EQUAL', 'IS_LESS_THAN', 'is-greater-or-equal', 'is-less'),
    LESS_THAN: modus(LESS_OR_EQUAL, 'IS_LESS_OR_EQUAL', 'IS_GREATER_THAN', 'is-less-or-equal', 'is-greater'),
    CONTAINS_CURRENT_USER: modus(
      CONTAINS_CURRENT_USER,
      'CONTAINS_CURRENT_USER',
      'DOES_NOT_CONTAIN_CURRENT_USER',
      'contains',
      'does-not-contain',
      true,
    ),
  };
}

module('tavrin.collection')
  .constant('ListFilterOperators', filterOperators)
  .factory(
    'ListFilterTermModus',
    inject([], () => Object.assign(ListFilterTermModus, { MODI }) as ListFilterTermModusClass),
  );
