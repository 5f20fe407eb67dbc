import type { moment } from './dateTime';

type Library = typeof moment;

let library: Library | null = null;
const waiting = new Set<(library: Library) => void>();

/** Returns the date library if it is already loaded. For code that only configures it. Use `dateTime` to work with dates. */
export const getDateLibrary = () => library;

/** Calls the function once the library has loaded. Returns a function that cancels this. */
export function onDateLibraryLoaded(callback: (library: Library) => void) {
  waiting.add(callback);
  return () => waiting.delete(callback);
}

/** Only called by `dateTime`. */
export function announceDateLibrary(loaded: Library) {
  library = loaded;
  for (const callback of waiting) callback(loaded);
  waiting.clear();
}
