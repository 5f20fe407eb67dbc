type Dated = { updated_at?: unknown } | null | undefined;

/**
 * Whether a record left the service before the one that is held: answers and pages overtake each other on their way, and nobody
 * would send the newer one again. Held records have the stamps of the service, never those of this device's clock.
 */
export const isOutdated = (arrived: Dated, held: Dated): boolean =>
  Date.parse(String(held?.updated_at)) > Date.parse(String(arrived?.updated_at));
