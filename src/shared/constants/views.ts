import { CODES, type ViewType } from '../records';

export { listViewModi, userViewModi } from '../records';

/** The values of `type` in a view. */
export const viewTypes = CODES.viewTypes;

/** The views that are available on phones and tablets. */
export const mobileViewTypes: readonly ViewType[] = Object.values(viewTypes);
