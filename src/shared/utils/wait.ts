/** Resolves after the time, at the soonest in the next turn. */
export const wait = (milliseconds = 0) => new Promise<void>((resolve) => setTimeout(resolve, milliseconds));
