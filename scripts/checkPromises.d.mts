/**
 * Types the promise check, which resolves to one message per fault.
 */
export function findPromiseFaults(root: string): Promise<string[]>;
