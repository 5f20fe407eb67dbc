import type { List } from '../../src/shared/records';
import { categoryIdOf, changeElement, elementsOf, makeElement } from './elements';

/** In these editions every list is one of tasks, and their screens find its fields by tag. */
const taskEditions = ['pemmo', 'corvano'] as const;

/** Gives a new list of such an edition the fields of a task, unless it came with them, as a copy or an import does. */
export function addTaskFields(list: List): void {
  const appType = taskEditions.find((type) => list.resourceTags?.some((tag) => tag.appType === type && tag.isOwner));
  if (!appType) return;
  const hasStage = elementsOf(list.id).some(({ resourceTags }) => resourceTags?.some(({ tag }) => tag === 'stage'));
  if (hasStage) return;

  const tagged = (name: string, tag: string) => ({ name, resourceTags: [{ appType, tag }] });
  const stages = [tagged('To do', 'todo'), ...(appType === 'corvano' ? [tagged('In progress', 'inProgress')] : []), tagged('Done', 'done')];
  const fields = [
    {
      ...tagged('Status', 'stage'),
      elementcategory: categoryIdOf('Categories'),
      elementData: { multiple: false, predefinedCategories: stages },
    },
    { ...tagged('Due date', 'dueDate'), elementcategory: categoryIdOf('Date') },
    { ...tagged('Assigned to', 'assignments'), elementcategory: categoryIdOf('Persons'), elementData: { multiple: true } },
    { ...tagged('Notes', 'notes'), elementcategory: categoryIdOf('Textfield') },
    { ...tagged('Files', 'files'), elementcategory: categoryIdOf('Files'), elementData: { multiple: true } },
  ];
  const title = elementsOf(list.id).find(({ isPrimary }) => isPrimary);
  if (title) changeElement(title, { resourceTags: [...(title.resourceTags ?? []), { appType, tag: 'title' }] });
  for (const field of fields) makeElement(list, field);
}
