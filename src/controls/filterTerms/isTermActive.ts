/*
 * Decides whether a filter term restricts the entries at all. isTermActive looks up a rule by the
 * term's element category, and falls back to requiring a value or the EMPTY modus. The rules only
 * read the term, so callers have to assign new values first and store the result in the term's
 * active flag afterwards.
 */
import type { ListFilterTerm } from '../../collection/contracts';
import { dateTimeFilterModi, filterTermModi } from '../../shared/constants/filters';
import type { ElementCategoryName } from '../../shared/records';

type Rule = (term: ListFilterTerm) => boolean;

const { EMPTY, CONTAINS_CURRENT_USER } = filterTermModi;
const { EVERYTIME, CUSTOM } = dateTimeFilterModi;

export const isInModus = ({ modus }: Pick<ListFilterTerm, 'modus'>, ...serverNames: string[]): boolean =>
  Boolean(modus && serverNames.includes(modus.serverName));

/**
 * Zero and false count as filled, so a numberFrom of 0 still makes a term active.
 */
const isFilled = (value: unknown) => value !== undefined && value !== null && value !== '' && !(Array.isArray(value) && value.length === 0);

/** The term compares a value, or requires an empty one. */
const hasValue: Rule = (term) => isInModus(term, EMPTY) || isFilled(term[term.elementcategory.filterKeys[0]]);
const hasNumber: Rule = (term) => isInModus(term, EMPTY) || isFilled(term.numberFrom) || isFilled(term.numberTo);
const hasPersons: Rule = (term) => isInModus(term, CONTAINS_CURRENT_USER) || hasValue(term);
/**
 * A custom range may stay open at one end: dateFrom alone is enough.
 */
const hasDates: Rule = ({ dateType, dateFrom, dateTo }) =>
  dateType !== undefined && dateType !== EVERYTIME && (dateType !== CUSTOM || Boolean(dateFrom || dateTo));

/** Tests whether a term restricts the entries, by element category. All others require a value. */
const rules: Partial<Record<ElementCategoryName, Rule>> = {
  Checkbox: ({ checked }) => checked !== undefined,
  Date: hasDates,
  Created_at: hasDates,
  Updated_at: hasDates,
  Deprecated_at: hasDates,
  Number: hasNumber,
  Formula: hasNumber,
  Persons: hasPersons,
  Subentries: ({ lower, upper, connected, ancestorUuid }) =>
    Number.isFinite(lower) || Number.isFinite(upper) || typeof connected === 'boolean' || typeof ancestorUuid === 'string',
};

export const isTermActive: Rule = (term) => (rules[term.elementcategory.name] ?? hasValue)(term);
