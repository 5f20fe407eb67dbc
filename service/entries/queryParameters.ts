import { CODES, type FilterTree, type OrderTerm } from '../../src/shared/records';
import { getAllFilterTerms } from '../../src/shared/utils/filters/filterTrees';
import { failure } from '../http/errors';
import {
  allId,
  boolean,
  type Check,
  fields,
  integer,
  listOf,
  nullable,
  number,
  oneOf,
  optional,
  orNull,
  record,
  recordWith,
  text,
} from '../http/parameters';
import { demandClearFilter, demandClearOrder } from './sentQueries';

/** Parameters that select entries and their order. */

const arrayOf =
  <Value>(check: Check<Value>): Check<Value[]> =>
  (value, name) => {
    if (!Array.isArray(value)) throw failure('API_VALIDATION_FAILED', `"${name}" must be a list.`);
    return listOf(check)(value, name);
  };
/** Passed on as the user has typed it, because text that is no number matches nothing. */
const typedNumber: Check<unknown> = (value, name) => (typeof value === 'string' ? value : number(value, name));

const termValues = fields({
  elementId: nullable(integer),
  modus: nullable(text),
  negated: nullable(boolean),
  type: nullable(text),
  tagIds: nullable(arrayOf(allId)),
  text: nullable(text),
  link: nullable(text),
  numberFrom: nullable(typedNumber),
  numberTo: nullable(typedNumber),
  filterCategories: nullable(arrayOf(allId)),
  filterPersons: nullable(arrayOf(allId)),
  filterReferences: nullable(arrayOf(text)),
  dateType: nullable(integer),
  dateFrom: nullable(text),
  dateTo: nullable(text),
  level: nullable(typedNumber),
  lower: nullable(typedNumber),
  upper: nullable(typedNumber),
  ancestorUuid: nullable(text),
  path: nullable(text),
});
/** Also accepts an empty array, which clients send for an empty node. */
const innerNode: Check<unknown> = (value, name) => (Array.isArray(value) && !value.length) || filterNode(record(value, name), name);
const filterNode: Check<unknown> = fields({
  TERMS: nullable(arrayOf((value, name) => termValues(record(value, name), name))),
  AND: optional(innerNode),
  OR: optional(innerNode),
});

/** Each entry is compared with each term. The longest filters that clients make name the sets of labels behind a bar of a chart. */
const MAXIMAL_TERMS = 1000;
/** Such a term reads every field of an entry. Clients send one for each search field. */
const MAXIMAL_SEARCHES = 20;

/** Checked, but stored unchanged: terms also contain keys that only the client reads. */
const storedFilter: Check<FilterTree> = (value, name) => {
  filterNode(record(value, name), name);
  const terms = getAllFilterTerms(value as FilterTree);
  const searches = terms.filter(({ elementId }) => elementId === CODES.allElementsFilterId);
  if (terms.length > MAXIMAL_TERMS || searches.length > MAXIMAL_SEARCHES)
    throw failure(
      'API_VALIDATION_FAILED',
      `"${name}" may have ${MAXIMAL_TERMS} terms at most, ${MAXIMAL_SEARCHES} of them for all fields.`,
    );
  return value as FilterTree;
};

/** A filter that selects entries. */
export const filterTree: Check<FilterTree> = (value, name) => {
  const filter = storedFilter(value, name);
  demandClearFilter(filter, name);
  return filter;
};

function checkFiltersIn(value: unknown, name: string): void {
  if (typeof value !== 'object' || value === null) return;
  for (const [key, member] of Object.entries(value)) {
    const path = `${name}.${key}`;
    if (key === 'filter') nullable(storedFilter)(member, path);
    else checkFiltersIn(member, path);
  }
}

/** What visitors may do follows from the questions of a form, and changes of several users to them are merged. */
const withQuestions = recordWith({ pages: nullable(listOf(recordWith({ controls: nullable(listOf(record)) }))) });

/** The settings of a view are stored unchanged. They can contain filters at any depth, for example in widgets and calendars. */
export const viewSettings: Check<Record<string, unknown>> = (value, name) => {
  const settings = withQuestions(value, name);
  checkFiltersIn(settings, name);
  return settings;
};

const orderTerm = fields({
  elementId: optional(orNull(integer)),
  elementShortId: optional(orNull(text)),
  column: optional(orNull(text)),
  direction: optional(orNull(oneOf('asc', 'desc', 'ASC', 'DESC'))),
});

/** Entries that are equal in one term are compared by the next. */
const MAXIMAL_ORDER_TERMS = 100;

export const order: Check<OrderTerm[]> = (value, name) => {
  const terms = listOf(orderTerm, MAXIMAL_ORDER_TERMS)(value, name);
  demandClearOrder(value, name);
  return terms.map((term) => Object.fromEntries(Object.entries(term).filter(([, member]) => member !== null)));
};
