import type { CalendarSource, ListEntry, RecurrenceRule, Stamp } from '../src/shared/records';
import { table } from './database';

export const recurrenceRules = table<RecurrenceRule>('recurrenceRules', { columns: ['listId'], dated: ['listId'] });

/** Occurrences in a span of days that are not stored as entries yet: the entry with its dates moved. */
export const virtualOccurrences = (_sources: readonly CalendarSource[], _span: { dateFrom: Stamp; dateTo: Stamp }): ListEntry[] => [];
