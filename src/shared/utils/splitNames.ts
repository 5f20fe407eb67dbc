/** Splits a text with several names, unless it is itself the name of a record. */
export const splitNames = (text: string, isName: (text: string) => boolean): string[] =>
  isName(text.trim()) ? [text.trim()] : text.split(',').flatMap((name) => name.trim() || []);
