/*
 * Holds the default grouping and ordering of entries from many lists, and the rule by which
 * choosing a field sets or reverses its order.
 */
import type { List, OrderTerm } from '../../shared/records';

export interface EntryGroup {
  id: unknown;
  title: string;
  /** Without it, groups are in the order of their first entries. */
  sortOrder?: number;
}

export const getListGroup = ({ list }: { list: List }): EntryGroup => ({ id: list.id, title: list.name });

export const byList: OrderTerm = { column: 'sourceIndex', direction: 'asc' };
export const byUuid: OrderTerm = { column: 'uuid', direction: 'asc' };
/**
 * The uuid breaks ties, so entries with the same `sortOrder` keep a stable order.
 */
export const manualOrder: OrderTerm[] = [{ column: 'sortOrder', direction: 'asc' }, byUuid];
export const byListAndManualOrder = [byList, ...manualOrder];

export interface FieldOrder {
  elementKey: string;
  direction: 'asc' | 'desc';
}

/** Selecting the current field again reverses an ascending order. */
export const getNextOrder = (current: FieldOrder | null | undefined, elementKey: string): FieldOrder => ({
  elementKey,
  direction: current?.elementKey === elementKey && current.direction === 'asc' ? 'desc' : 'asc',
});

/**
 * An undefined direction counts as ascending.
 */
export const getDirectionTranslateId = (direction: string | undefined) =>
  direction === 'desc' ? 'TABLE_VIEW.SORT_DIRECTIONS.DESC' : 'TABLE_VIEW.SORT_DIRECTIONS.ASC';
