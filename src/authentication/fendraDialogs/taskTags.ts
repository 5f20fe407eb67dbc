import { TavrinControlsShared } from '../../shared/constants';

const { LIST, LIST_ELEMENT, CATEGORY } = TavrinControlsShared.resourceTypes;

/** Returns the resource tags that turn a list into a task list of the general edition. */
export const makeTaskTags = (listId: number, elementId: number, todo: { id: number }, done: { id: number }) => [
  { resourceType: LIST, tag: 'tasks', listId },
  { resourceType: LIST_ELEMENT, tag: 'stage', listId, elementId },
  { resourceType: CATEGORY, tag: 'todo', listId, elementId, categoryId: todo.id },
  { resourceType: CATEGORY, tag: 'done', listId, elementId, categoryId: done.id },
];
