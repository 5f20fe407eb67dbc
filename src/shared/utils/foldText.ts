/** Letters from which Unicode takes no accent, and the apostrophe that phones write in "O’Brien". */
const plainLetters: Readonly<Record<string, string>> = { ß: 'ss', æ: 'ae', œ: 'oe', ı: 'i', ł: 'l', ø: 'o', đ: 'd', '’': "'" };

/** Ignores case and accents: "mobel" finds "Möbel". Accents of other scripts than Latin, Greek and Cyrillic make different letters. */
export function foldText(text: string): string {
  const lower = text.toLowerCase();
  // most texts have no such letters, and a search reads all of them
  if (!/[^\p{ASCII}]/u.test(lower)) return lower;
  return lower
    .normalize('NFD')
    .replace(/[\u0300-\u036F]/g, '')
    .replace(/[ßæœıłøđ’]/g, (letter) => plainLetters[letter])
    .normalize('NFC');
}

/** Whether a search for these words finds the text. */
export const isFoundBy = (query: string | null | undefined, text: string | null | undefined): boolean =>
  foldText(text ?? '').includes(foldText(query ?? ''));
