import type { ElementCategoryName, List, ListElement, PredefinedCategory } from '../../src/shared/records';
import { type DefaultName, defaultName } from './defaultNames';
import { changeElement, changeOptionTags, makeElement } from './elementChanges';
import { categoryIdOf, elementsOf, isOfCategory } from './elements';

/** Editions in which every list is a task list. Their screens find its fields by tag. */
const taskEditions = ['pemmo', 'corvano'] as const;

/** How fields and options of templates and imports are called, apart from the user's own word for them. */
const usualNames = {
  dueDate: /^(due|deadline)\b/i,
  assignments: /^(assign|responsible|who$)/i,
  notes: /^notes?$/i,
  files: /^(files|attachments)$/i,
  todo: /^(to.?do|planned|open|backlog)$/i,
  inProgress: /^(in progress|doing)$/i,
  done: /^(done|finished|completed?|closed)$/i,
};

type Meaning = keyof typeof usualNames;
const findNamed = <Named extends { name: string }>(all: readonly Named[], own: DefaultName, meaning: Meaning) =>
  all.find(({ name }) => name === defaultName(own)) ?? all.find(({ name }) => usualNames[meaning].test(name.trim()));

/** Finds the field that holds the state of a task, with its options. */
function findStage(fields: readonly ListElement[]) {
  for (const element of fields.filter(isOfCategory('Categories'))) {
    const options = (element.elementData.predefinedCategories ?? []).filter(({ deprecated_at }) => !deprecated_at);
    const done = findNamed(options, 'Done', 'done');
    const others = options.filter((option) => option !== done);
    const todo = findNamed(others, 'To do', 'todo') ?? others[0];
    if (!done || !todo) continue;
    const between = others.filter((option) => option !== todo);
    return { element, options: { todo, inProgress: findNamed(between, 'In progress', 'inProgress') ?? between[0], done } };
  }
  return undefined;
}

/**
 * Gives the fields of a new list of such an edition their tags, and adds those that it lacks. Lists from a template or an import have
 * fields already, and copies of task lists have their tags too.
 */
export function addTaskFields(list: List): void {
  const appType = taskEditions.find((type) => list.resourceTags?.some((tag) => tag.appType === type && tag.isOwner));
  if (!appType) return;
  const existing = elementsOf(list.id);
  const hasStage = existing.some(({ resourceTags }) => resourceTags?.some(({ tag }) => tag === 'stage'));
  if (hasStage) return;

  const tagged = (name: DefaultName, tag: string) => ({ name: defaultName(name), resourceTags: [{ appType, tag }] });
  const addTag = (element: ListElement, tag: string) =>
    changeElement(element, { resourceTags: [...(element.resourceTags ?? []), { appType, tag }] });

  const title = existing.find(({ isPrimary }) => isPrimary);
  if (title) addTag(title, 'title');

  const stage = findStage(existing);
  if (stage) {
    addTag(stage.element, 'stage');
    for (const [tag, option] of Object.entries<PredefinedCategory | undefined>(stage.options)) {
      if (option && (tag !== 'inProgress' || appType === 'corvano')) changeOptionTags(option.id, (tags) => [...tags, { appType, tag }]);
    }
  } else {
    const inProgress = appType === 'corvano' ? [tagged('In progress', 'inProgress')] : [];
    makeElement(list, {
      ...tagged('Status', 'stage'),
      elementcategory: categoryIdOf('Categories'),
      elementData: { multiple: false, predefinedCategories: [tagged('To do', 'todo'), ...inProgress, tagged('Done', 'done')] },
    });
  }

  /** Dates and people are recognized by their type too, if the list has only one such field. */
  function provide(name: DefaultName, tag: Meaning, category: ElementCategoryName, elementData?: ListElement['elementData']) {
    const candidates = existing.filter((element) => !element.isPrimary && isOfCategory(category)(element));
    const isClear = candidates.length === 1 && category !== 'Textfield';
    const field = findNamed(candidates, name, tag) ?? (isClear ? candidates[0] : undefined);
    if (field) addTag(field, tag);
    else makeElement(list, { ...tagged(name, tag), elementcategory: categoryIdOf(category), ...(elementData && { elementData }) });
  }
  provide('Due date', 'dueDate', 'Date');
  provide('Assigned to', 'assignments', 'Persons', { multiple: true });
  provide('Notes', 'notes', 'Textfield');
  provide('Files', 'files', 'Files', { multiple: true });
}
