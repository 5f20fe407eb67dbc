import { activityTypes } from '../constants/activities';
import type { ActivityFilter } from '../records';
import { typed } from './validateParameters';

const filters: readonly unknown[] = Object.values(activityTypes.FILTER);

const parameters = {
  filter: {
    ...typed<ActivityFilter>('number'),
    default: activityTypes.FILTER.NONE,
    customCheck: (filter: unknown) => filters.includes(filter),
  },
  skip: { type: 'number', default: 0 },
  limit: { type: 'number', default: 25 },
  loadFromCache: { type: 'boolean', default: false },
} as const;

/** The parameters that every loader of activities accepts. The object is shared, so do not modify it. */
export const getValidationForActivityLoader = () => parameters;
