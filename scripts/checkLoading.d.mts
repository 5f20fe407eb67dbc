/**
 * Types the loading checks for TypeScript callers; an empty list means no faults.
 */
export function findKeyFaults(root: string, file: string, text: string): string[];
export function findLoadingFaults(root: string): string[];
