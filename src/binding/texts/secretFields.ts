/** A part of a selector. Excludes fields whose text must not be offered for copying, also while they show a password. */
export const withoutSecrets = ':not([type="password"], [autocomplete*="password"], [autocomplete="one-time-code"])';
