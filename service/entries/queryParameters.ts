import type { FilterTree, OrderTerm } from '../../src/shared/records';
import { type Check, fields, integer, listOf, oneOf, optional, orNull, record, text } from '../http/parameters';

/** How requests say which entries they mean, and in which order. */

export const filterTree = record as Check<FilterTree>;

const orderTerm = fields({
  elementId: optional(orNull(integer)),
  elementShortId: optional(orNull(text)),
  column: optional(orNull(text)),
  direction: optional(orNull(oneOf('asc', 'desc', 'ASC', 'DESC'))),
}) as Check<any>;

export const order: Check<OrderTerm[]> = (value, name) =>
  listOf(orderTerm)(value, name).map((term) => Object.fromEntries(Object.entries(term).filter(([, member]) => member !== null)));
