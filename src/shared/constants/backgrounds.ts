/*
 * Re-exports four groups of background codes from the records under constant names.
 */
import { CODES } from '../records';

export const backgroundTypes = CODES.backgroundTypes;
export const backgroundThemes = CODES.backgroundThemes;
export const backgroundStyles = CODES.backgroundStyles;
export const backgroundRoles = CODES.backgroundRoles;
