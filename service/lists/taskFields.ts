import type { List } from '../../src/shared/records';
import { type DefaultName, defaultName } from './defaultNames';
import { changeElement, makeElement } from './elementChanges';
import { categoryIdOf, elementsOf } from './elements';

/** Editions in which every list is a task list. Their screens find its fields by tag. */
const taskEditions = ['pemmo', 'corvano'] as const;

/** Adds the task fields to a new list of such an edition, unless it has them already, like a copy or an import. */
export function addTaskFields(list: List): void {
  const appType = taskEditions.find((type) => list.resourceTags?.some((tag) => tag.appType === type && tag.isOwner));
  if (!appType) return;
  const hasStage = elementsOf(list.id).some(({ resourceTags }) => resourceTags?.some(({ tag }) => tag === 'stage'));
  if (hasStage) return;

  const tagged = (name: DefaultName, tag: string) => ({ name: defaultName(name), resourceTags: [{ appType, tag }] });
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
