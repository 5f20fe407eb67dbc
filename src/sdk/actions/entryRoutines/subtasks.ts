import type { ListElement, Uuid } from '../../../shared/records';
import { getTaskData, isTaskDone, type TaskData } from '../../../shared/utils/tasks';
import type { MarkResourceAsUpdated, StateTree } from '../../types';
import type { FamilyTools } from '../actionHandler';
import type { DerivedKeys, Entry } from './derivedKeys';
import type { StoredEntries } from './storedEntries';
import { getAllChildrenOfListEntry, treeKeysOf } from './subentryPaths';

/** Who finishes a task finishes what is below it; who takes it up again takes up what is above it. */
export function makeSubtasks({
  globals,
  resourceHandlers: { LIST, ELEMENTCATEGORIES },
  findEntry,
  _markListEntryAsUpdated,
  computeListEntryPropertiesForOptimisticUpdate,
  listElementsOf,
}: FamilyTools & DerivedKeys & StoredEntries) {
  function handleSubtasksAfterCategoryValueChanged({
    data,
    taskData,
    oldListEntry,
    updatedListEntry,
    subentriesElement,
    markResourceAsUpdated,
  }: {
    data: StateTree;
    taskData: TaskData;
    oldListEntry: Entry;
    updatedListEntry: Entry;
    subentriesElement: ListElement;
    markResourceAsUpdated: MarkResourceAsUpdated;
  }): StateTree {
    const { listElementKey, done, todo } = taskData;
    const isDone = (entry: Entry) => isTaskDone(entry, taskData);
    const { listId } = updatedListEntry;
    const isRuleOn = LIST.get(data, { id: listId })?.settings?.autoCheckSubentries !== false;
    if (!isRuleOn || isDone(oldListEntry) === isDone(updatedListEntry)) return data;

    const choose = (entry: Entry, category: { id: number }) => {
      const values = computeListEntryPropertiesForOptimisticUpdate(data, entry, { [listElementKey]: [category.id] });
      _markListEntryAsUpdated(data, { ...entry, ...values }, 'CHANGED', markResourceAsUpdated);
    };
    if (done && isDone(updatedListEntry)) {
      const below = getAllChildrenOfListEntry({
        parentEntry: updatedListEntry,
        subentriesElement,
        findListEntry: (uuid) => findEntry(data, listId, uuid),
      });
      for (const entry of below) if (!isDone(entry)) choose(entry, done);
    } else if (todo) {
      const above: Uuid[] = updatedListEntry[treeKeysOf(subentriesElement).parents] ?? [];
      for (const uuid of above) {
        const entry = findEntry(data, listId, uuid);
        if (entry && isDone(entry)) choose(entry, todo);
      }
    }
    return data;
  }

  return {
    handleSubtasksAfterCategoryValueChanged,

    /** Null for a list that is no task list in this edition. */
    getTaskDataOfList(data: StateTree, listId: number): TaskData | null {
      const list = LIST.get(data, { id: listId });
      const elementcategories = ELEMENTCATEGORIES.get(data, {}) ?? [];
      return list ? getTaskData({ list, elementcategories, listElements: listElementsOf(data, listId), appType: globals.appType }) : null;
    },
  };
}
