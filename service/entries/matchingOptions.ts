import type { ListElement, PredefinedCategory } from '../../src/shared/records';
import { lists } from '../db/tables';
import { found } from '../http/errors';
import { taskDataOf } from './tasks';

/** Returns the states of tasks, if this is the field that holds them. */
function taskStatesOf(listId: number, elementId: number) {
  const task = taskDataOf(found(lists.get(listId)));
  return task?.done && task.listElement.id === elementId ? task : undefined;
}

/**
 * Options belong to one field. Returns the one of another field that means the same: that of the same name, and of the same color if there are
 * several. Tasks that are done stay done, and all others stay open, whatever the states are called.
 */
export function findMatchingOption(option: PredefinedCategory, to: ListElement): PredefinedCategory | undefined {
  const named = (to.elementData.predefinedCategories ?? []).filter(({ name, deprecated_at }) => !deprecated_at && name === option.name);
  const [here, there] = [taskStatesOf(option.listId, option.elementId), taskStatesOf(to.listId, to.id)];
  const isDone = option.id === here?.done?.id;
  const same = here && there ? named.filter(({ id }) => (id === there.done?.id) === isDone) : named;
  if (same.length) return same.find(({ colorHex }) => colorHex === option.colorHex) ?? same[0];
  if (!here || !there) return undefined;
  if (isDone) return there.done;
  // other states, such as "In progress", are no reason to lose them
  return option.id === here.todo?.id || named.length ? there.todo : undefined;
}
