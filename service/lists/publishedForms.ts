import { cloneDeepWith } from 'lodash-es';
import { CODES, type FormSettings, type Stamp, type View } from '../../src/shared/records';
import { elements, views } from '../db/tables';

const isForm = ({ type }: View) => type === CODES.viewTypes.FORM;

/** Returns the forms that everybody who may open the list can fill in. */
export const formsOf = (listId: number): View[] =>
  views.where({ listId, deprecated_at: null }).filter((view) => isForm(view) && view.isPublic);

/** Whether what somebody has added since then may have come through a form, also one that was removed later. */
export const hasHadForm = (listId: number, since: Stamp = ''): boolean =>
  views.where({ listId }).some((view) => isForm(view) && (!view.deprecated_at || view.deprecated_at >= since));

/** Returns the ids of the fields that a form fills in. One that nobody has edited asks for the title. */
function askedIn({ listId, settings }: View): number[] {
  const { pages } = settings as FormSettings;
  if (!pages?.length) return elements.where({ listId: listId! }).flatMap(({ id, isPrimary }) => (isPrimary ? id : []));
  return pages.flatMap((page) => page?.controls ?? []).flatMap((control) => control?.elementId ?? []);
}

/** Returns the ids of all fields for which the forms of a list ask. */
export const findAskedFields = (listId: number): number[] => formsOf(listId).flatMap(askedIn);

/**
 * Leaves out the values with which the conditions of a form compare fields for which it does not ask. Such a condition never applies, for
 * which the id of the field is enough.
 */
export function withoutForeignConditions(view: View): View {
  const asked = new Set(askedIn(view));
  const pages = (view.settings as FormSettings).pages?.map((page) => ({
    ...page,
    conditionalLogic: cloneDeepWith(page?.conditionalLogic, (part) =>
      typeof part?.elementId === 'number' && !asked.has(part.elementId) ? { elementId: part.elementId } : undefined,
    ),
  }));
  return { ...view, settings: { ...view.settings, ...(pages && { pages }) } };
}
