import { emailFields } from '../../shared/constants/addons';
import { apps } from '../../shared/editions';
import type { AppType, ListElement } from '../../shared/records';
import { findByResourceTag } from '../../shared/utils/entries/tasks';

export type EmailField = (typeof emailFields)[keyof typeof emailFields];
/** Keyed by mail field. Fields for which the user has not selected anything are missing. */
export type ElementIds = Record<string, number>;
type CategoryOf = (element: ListElement) => string | undefined;

/** Stands for a mail field that the user has left out on purpose. */
export const UNASSIGNED = -1;

const acceptedCategories: Record<EmailField, readonly unknown[]> = {
  subject: ['Textfield'],
  body: ['Textfield'],
  sender: ['Textfield', 'Link'],
  attachments: ['Files'],
  date: ['Date'],
  assignTo: ['Persons'],
};

/** Returns the fields with a matching category that no other mail field uses. */
export function getPossibleElementsForEmailField(
  field: EmailField,
  elementIds: ElementIds,
  elements: readonly ListElement[],
  categoryOf: CategoryOf,
) {
  const taken = Object.entries(elementIds).flatMap(([key, id]) => (key === field ? [] : [id]));
  return elements.filter((element) => acceptedCategories[field].includes(categoryOf(element)) && !taken.includes(element.id));
}

export function withDefaultElements(
  stored: ElementIds,
  elements: readonly ListElement[],
  categoryOf: CategoryOf,
  appType: AppType,
): ElementIds {
  const fallbacks: Partial<Record<EmailField, (element: ListElement) => boolean>> = {
    subject: ({ isPrimary }) => isPrimary,
    body: (element) => !element.isPrimary && categoryOf(element) === 'Textfield',
    attachments: (element) => categoryOf(element) === 'Files',
    assignTo: (element) => categoryOf(element) === 'Persons',
  };
  const elementIds = { ...stored };
  for (const field of Object.values(emailFields)) {
    const fallback = fallbacks[field];
    if (!fallback || field in stored) continue;
    const tag = apps[appType].interfaces?.emailToList?.[field];
    const element = (tag && findByResourceTag(elements, { appType, tag })) || elements.find(fallback);
    if (element) elementIds[field] = element.id;
  }
  return elementIds;
}
