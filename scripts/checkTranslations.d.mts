export const SERVER_TEXTS: string[];
export function findTranslationFault(text: unknown, english: string | undefined, language: string): string | undefined;
export function findTranslationFaults(root: string): string[];
export function dropStaleTranslations(root: string): void;
