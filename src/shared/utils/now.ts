import type { Stamp } from '../records';

/** The stamp of this moment. */
export const now = (): Stamp => new Date().toISOString();
