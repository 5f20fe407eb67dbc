import type { ListElement, Uuid } from '../../../shared/records';
import { getTaskData, isTaskDone, type TaskData } from '../../../shared/utils/entries/tasks';
import type { EntryIdentifiers, MarkResourceAsUpdated, NewAction, StateTree } from '../../types';
import type { FamilyTools } from '../actionHandler';
import type { DerivedKeys, Entry } from './derivedKeys';
import type { StoredEntries } from './storedEntries';
import { getAllChildrenOfListEntry, treeKeysOf } from './subentryPaths';

/** Finishing a task also finishes its subtasks; reopening a task also reopens its parents. */
export function makeSubtasks({
  globals,
  resourceHandlers: { LIST, ELEMENTCATEGORIES },
  findEntry,
  _markListEntryAsUpdated,
  computeListEntryPropertiesForOptimisticUpdate,
  listElementsOf,
  getElementsOfCategory,
}: FamilyTools & DerivedKeys & StoredEntries) {
  // Compares with `false`, so the rule also holds for a list that has no such setting.
  const isRuleOn = (data: StateTree, listId: number) => LIST.get(data, { id: listId })?.settings?.autoCheckSubentries !== false;

  /** Returns null if the list is no task list in this edition. */
  function getTaskDataOfList(data: StateTree, listId: number): TaskData | null {
    const list = LIST.get(data, { id: listId });
    const elementcategories = ELEMENTCATEGORIES.get(data, {}) ?? [];
    return list ? getTaskData({ list, elementcategories, listElements: listElementsOf(data, listId), appType: globals.appType }) : null;
  }

  function handleSubtasksAfterCategoryValueChanged({
    data,
    taskData,
    oldListEntry,
    updatedListEntry,
    subentriesElement,
    markResourceAsUpdated,
    undone,
  }: {
    data: StateTree;
    taskData: TaskData;
    oldListEntry: Entry;
    updatedListEntry: Entry;
    subentriesElement: ListElement;
    markResourceAsUpdated: MarkResourceAsUpdated;
    undone: Uuid | undefined;
  }): StateTree {
    const { listElementKey, done, todo } = taskData;
    const isDone = (entry: Entry) => isTaskDone(entry, taskData);
    const { listId } = updatedListEntry;
    // Only a step between done and not done counts. Moving a task from one open category to
    // another leaves its relatives alone.
    if (!isRuleOn(data, listId) || isDone(oldListEntry) === isDone(updatedListEntry)) return data;
    // an undo names the subtasks that it finishes again, because others may have been added since
    if (undone && isDone(updatedListEntry)) return data;

    const choose = (entry: Entry, category: { id: number }) => {
      const values = computeListEntryPropertiesForOptimisticUpdate(data, { listId, uuid: entry.uuid }, { [listElementKey]: [category.id] });
      _markListEntryAsUpdated(data, { ...entry, ...values }, 'CHANGED', markResourceAsUpdated);
    };
    if (done && isDone(updatedListEntry)) {
      const below = getAllChildrenOfListEntry({
        parentEntry: updatedListEntry,
        subentriesElement,
        findListEntry: (uuid) => findEntry(data, listId, uuid),
      });
      // Entries that are done already are skipped, so they keep their category and are not marked
      // as changed.
      for (const entry of below) if (!isDone(entry)) choose(entry, done);
    } else if (todo) {
      const above: Uuid[] = updatedListEntry[treeKeysOf(subentriesElement).parents] ?? [];
      for (const uuid of above) {
        const entry = findEntry(data, listId, uuid);
        // A parent that is not found in the state is passed over, and one that is still open needs
        // no change.
        if (entry && isDone(entry)) choose(entry, todo);
      }
    }
    return data;
  }

  /** Returns the changes that give the subtasks that a task finishes, or the parents that it reopens, their former states back. */
  function restoreOtherTasks(
    data: StateTree,
    { listId, uuid }: EntryIdentifiers,
    values: Readonly<Record<string, unknown>>,
    undone: Uuid | undefined,
  ): NewAction[] {
    const entry = findEntry(data, listId, uuid);
    const taskData = getTaskDataOfList(data, listId);
    if (!entry || !taskData || !isRuleOn(data, listId)) return [];
    // The new values are laid over the present entry. If they don't touch the category field, the
    // state stays equal and the check below returns no changes.
    const isDone = isTaskDone({ ...entry, ...values }, taskData);
    // Matches the early return in the handler: an undo that finishes the task changes no subtasks,
    // so there is nothing to give back.
    if (undone && isDone) return [];
    const chosen = isDone ? taskData.done : taskData.todo;
    if (isTaskDone(entry, taskData) === isDone || !chosen) return [];

    const findListEntry = (other: Uuid) => findEntry(data, listId, other);
    const concerned = getElementsOfCategory(data, listId, 'Subentries').flatMap((subentriesElement): Entry[] =>
      isDone
        ? getAllChildrenOfListEntry({ parentEntry: entry, subentriesElement, findListEntry })
        : (entry[treeKeysOf(subentriesElement).parents] ?? []).flatMap((parent: Uuid) => findListEntry(parent) ?? []),
    );
    const key = taskData.listElementKey;
    // An entry can be reached through more than one Subentries field, so repeated objects are
    // dropped. Example: finishing a task with an open subtask A and a done subtask B returns one
    // change, for A, with its present category as payload and the id of the done category under
    // `written`.
    return [...new Set(concerned)]
      .filter((other) => isTaskDone(other, taskData) !== isDone)
      .map((other) => ({
        action: 'UPDATE_LIST_ENTRY',
        identifiers: { listId, uuid: other.uuid },
        payload: { [key]: other[key] ?? [] },
        ownValues: { saved: {}, written: { [key]: [chosen.id] } },
      }));
  }

  return { handleSubtasksAfterCategoryValueChanged, restoreOtherTasks, getTaskDataOfList };
}
