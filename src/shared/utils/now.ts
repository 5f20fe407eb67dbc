import type { Stamp } from '../records';

/** The current time as an ISO timestamp. */
export const now = (): Stamp => new Date().toISOString();
