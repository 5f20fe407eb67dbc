/** The same quotation marks as in the translations. All other languages use those of English. */
const quotationMarks: Partial<Record<string, [string, string]>> = {
  de: ['„', '“'],
  es: ['«', '»'],
  fr: ['«\u00a0', '\u00a0»'],
  it: ['«', '»'],
  ja: ['「', '」'],
  ru: ['«', '»'],
};

export const getQuotationMarks = (language?: { key: string } | null): [string, string] => quotationMarks[language?.key ?? ''] ?? ['“', '”'];
