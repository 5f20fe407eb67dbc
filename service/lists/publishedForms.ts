import { CODES, type View } from '../../src/shared/records';
import { views } from '../db/tables';

const isForm = ({ type }: View) => type === CODES.viewTypes.FORM;

/** Returns the forms that everybody who may open the list can fill in. */
export const formsOf = (listId: number): View[] =>
  views.where({ listId, deprecated_at: null }).filter((view) => isForm(view) && view.isPublic);

/** Whether entries may have come through a form, also one that was removed since. */
export const hasHadForm = (listId: number): boolean => views.where({ listId }).some(isForm);
