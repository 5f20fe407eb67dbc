/** Names of people and labels come from other users, and a spreadsheet would run one that starts like a formula. Negative figures pass. */
export const formulaStart = /^[=+@\t\r]|^-(?![\d.,]+h?$)./;
