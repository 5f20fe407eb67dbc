import type { RecurrenceRule } from '../src/shared/records';
import { table } from './database';

export const recurrenceRules = table<RecurrenceRule>('recurrenceRules', { columns: ['listId'], dated: ['listId'] });
