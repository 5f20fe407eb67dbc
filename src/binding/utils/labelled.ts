const colons: Readonly<Record<string, string>> = { fr: '\u00a0: ', ja: '：', zh: '：' };

/** Joins a label and its value with a colon, in the way of the user's language. It is not a text, because cards call it for each value. */
export const labelled = (label: string, value: string | number | null | undefined): string =>
  `${label}${colons[globalThis.document?.documentElement.lang] ?? ': '}${value ?? ''}`;
