/**
 * Matches text that a spreadsheet would run as a formula. Names of people and labels come from other users. Negative numbers are
 * allowed.
 */
export const formulaStart = /^[=+@\t\r]|^-(?![\d.,]+h?$)./;
