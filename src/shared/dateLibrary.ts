import type { moment } from './dateTime';

type Library = typeof moment;

let library: Library | null = null;
const waiting = new Set<(library: Library) => void>();

/** The date library, if something has loaded it. For those who only set it up: whoever needs a date imports `dateTime`. */
export const getDateLibrary = () => library;

/** Calls once, as soon as something loads the library. Returns what takes the wish back. */
export function onDateLibraryLoaded(callback: (library: Library) => void) {
  waiting.add(callback);
  return () => waiting.delete(callback);
}

/** Called by `dateTime` alone. */
export function announceDateLibrary(loaded: Library) {
  library = loaded;
  for (const tell of waiting) tell(loaded);
  waiting.clear();
}
