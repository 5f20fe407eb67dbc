import { viewTypes } from '../../shared/constants/views';
import type { ViewType } from '../../shared/records';

/** The views that are left to users who may not read the entries: a form needs none. */
export const withoutEntries = <T extends { type: ViewType }>(views: readonly T[], lacksEntries: boolean): T[] =>
  views.filter(({ type }) => !lacksEntries || type === viewTypes.FORM);
