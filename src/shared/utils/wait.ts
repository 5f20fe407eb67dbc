/** Resolves after the given time, but never in the same turn of the event loop. */
export const wait = (milliseconds = 0) => new Promise<void>((resolve) => setTimeout(resolve, milliseconds));
