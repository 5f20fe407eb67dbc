/** Builds lists for imports from all task services. The edition determines the tags of the list, its fields and its stages. */

import { castArray } from 'lodash-es';
import { apps } from '../../src/shared/editions';
import { CODES, type List, type ResourceTag, type Uuid, type Workspace } from '../../src/shared/records';
import { entryValueKey } from '../../src/shared/utils/entries/entryValue';
import { demand } from '../access/rights';
import { now } from '../db/database';
import { makeEntries } from '../entries/changes';
import { caller } from '../http/caller';
import { found } from '../http/errors';
import { categoryIdOf, elementsOf } from '../lists/elements';
import { makeList } from '../lists/lists';

export type TaskService = 'trello' | 'asana' | 'mstodo' | 'wunderlist';

export interface ImportedTask {
  title: string;
  notes?: string;
  /**
   * A day as YYYY-MM-DD, written to the date field as it is.
   */
  dueDate?: string;
  /**
   * Counts only for a task without a stage.
   */
  isDone?: boolean;
  /** One of the list's `stages`. */
  stage?: string;
  checklist?: { text: string; checked: boolean }[];
}

export interface ImportedList {
  name: string;
  /** The columns of a board. Without them, a task is either to do or done. */
  stages?: string[];
  tasks: ImportedTask[];
}

/**
 * Used both to create the default stages and to find them again for a task, so the two places
 * cannot drift apart.
 */
const [TO_DO, DONE] = ['To do', 'Done'];
const listKinds = { trello: 'board', asana: 'project', mstodo: 'folder', wunderlist: 'list' };

/** `kinds` contains the names that the services use for the same type of resource. */
function tagsOf(service: TaskService, ...kinds: string[]): ResourceTag[] {
  // The edition is that of the current caller, so lists can only be built while a request or job
  // runs for one.
  const { appType } = caller();
  const mapping = apps[appType].interfaces[service] ?? {};
  // An edition may map a kind to one tag, to several or to none; castArray and the empty default
  // bring all three into one flat list.
  return kinds.flatMap((kind) => castArray(mapping[kind] ?? [])).map((tag) => ({ appType, tag }));
}

/** Creates the list with its fields. `fillTaskList` adds the tasks. */
export function makeTaskList(
  workspace: Omit<Workspace, 'lists'>,
  service: TaskService,
  { name, stages }: ImportedList,
  values: { uuid?: Uuid; isBuilding?: boolean } = {},
): List {
  const tagged = (name: string, ...kinds: string[]) => ({ name, resourceTags: tagsOf(service, ...kinds) });
  // A board's own stages get no tags, since their names are free. Only missing stages lead to the
  // two defaults.
  const predefinedCategories = stages?.map((stage) => ({ name: stage })) ?? [tagged(TO_DO, 'todo'), tagged(DONE, 'done')];
  // fillTaskList finds these fields by their names, so a renamed field must be renamed there too.
  return makeList(workspace, { ...values, ...tagged(name, listKinds[service]) }, [
    { ...tagged('Title', 'title', 'name'), elementcategory: categoryIdOf('Textfield') },
    {
      ...tagged('Stage', 'stage', 'state'),
      elementcategory: categoryIdOf('Categories'),
      elementData: { multiple: false, predefinedCategories },
    },
    { ...tagged('Due date', 'dueDate'), elementcategory: categoryIdOf('Date') },
    { ...tagged('Notes', 'notes', 'description'), elementcategory: categoryIdOf('Textfield') },
  ]);
}

/**
 * Expects a list from makeTaskList. Being separate, it can run later, after the empty list has
 * already been shown as building.
 */
export function fillTaskList(list: List, service: TaskService, tasks: readonly ImportedTask[]): void {
  const [title, stage, due, notes] = ['Title', 'Stage', 'Due date', 'Notes'].map((name) =>
    found(elementsOf(list.id).find((element) => element.name === name)),
  );
  // The ids of the stages exist only once the list is created, so they are read back from the
  // field.
  const stageIds = new Map(stage.elementData.predefinedCategories?.map(({ name, id }) => [name, id]));
  // A task with a stage uses that name, and otherwise isDone decides: { title: 'Rye bread',
  // isDone: true } gets the id of Done. Missing dates and notes stay undefined, and an empty
  // checklist is not created.
  const entries = tasks.map((task) => ({
    [entryValueKey(title, 'text')]: task.title,
    [entryValueKey(stage, 'categories')]: [stageIds.get(task.stage ?? (task.isDone ? DONE : TO_DO))],
    [entryValueKey(due, 'date')]: task.dueDate,
    [entryValueKey(notes, 'text')]: task.notes,
    checklists: task.checklist?.length
      ? [
          {
            uuid: crypto.randomUUID(),
            name: 'Checklist',
            shouldCheckedItemsBeHidden: false,
            items: task.checklist.map((item) => ({ uuid: crypto.randomUUID(), ...item })),
          },
        ]
      : [],
  }));
  // The right to create entries is demanded before any is made.
  makeEntries(list, demand('createListEntries', 'list', list.id), entries, {
    activity: { type: CODES.activityTypes.IMPORTED_AT },
    // Every entry records the service it came from, with the time of the import as its origin
    // times.
    columnsOf: () => ({ originProvider: service, originData: null, origin_created_at: now(), origin_updated_at: now() }),
  });
}
