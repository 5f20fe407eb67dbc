import { viewTypes } from '../../shared/constants/views';
import type { ViewType } from '../../shared/records';

/** Returns the views for users who may not read the entries. Only forms work without them. */
export const withoutEntries = <T extends { type: ViewType }>(views: readonly T[], lacksEntries: boolean): T[] =>
  views.filter(({ type }) => !lacksEntries || type === viewTypes.FORM);
