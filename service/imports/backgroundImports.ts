/** Boards and projects are imported in two steps: the request creates the list, and the server fills it in the background. */
import { groupBy, mapValues, pick } from 'lodash-es';
import type { List, TrelloImportData, Uuid, Workspace } from '../../src/shared/records';
import { grantOf } from '../access/rights';
import { table } from '../db/database';
import { lists, users } from '../db/tables';
import { attempt, caller, seenBy } from '../http/caller';
import { pushList } from '../http/pushes';
import { changeList, removeList } from '../lists/lists';
import { fillTaskList, type ImportedList, type ImportedTask, makeTaskList, type TaskService } from './taskLists';

interface StoredImport {
  id: number;
  listId: number;
  userId: number;
  service: TaskService;
  sourceId: string;
  state: 'waiting' | 'over';
  tasks: ImportedTask[];
}

const imports = table<StoredImport>('listImports', { columns: ['listId', 'userId', 'service', 'state'] });

/** Imports bypass the client's data store, so the sender has to be notified of the list like everybody else. */
export function pushToSender(list: List): List {
  pushList('create', list, { toSender: true, to: { users: [caller().user!.id] } });
  return list;
}

export function startImport(workspace: Omit<Workspace, 'lists'>, service: TaskService, source: ImportedList & { id: string }, uuid: Uuid) {
  const list = pushToSender(makeTaskList(workspace, service, source, { uuid, isBuilding: true }));
  imports.insert({ listId: list.id, userId: caller().user!.id, service, sourceId: source.id, state: 'waiting', tasks: source.tasks });
}

export function finishImports(): void {
  for (const { id, listId, userId, service, tasks } of imports.where({ state: 'waiting' })) {
    imports.update(id, { state: 'over', tasks: [] });
    const [list, user] = [lists.get(listId), users.get(userId)];
    if (!list || !user) continue;
    seenBy(user, () => {
      // fails, for example, if one of the fields or the user's right has gone meanwhile
      const isFilled = attempt(`The import into list ${listId}`, () => {
        fillTaskList(list, service, tasks);
        return true;
      });
      // clients count a removed list as a failed import
      if (!isFilled) removeList(list);
      changeList(list, { isBuilding: false });
    });
  }
}

/** Returns the caller's earlier imports that still exist, by the id of the imported board or project. */
export function importedLists(service: TaskService): TrelloImportData['existingListsByBoardId'] {
  const { user, holder } = caller();
  return mapValues(groupBy(imports.where({ userId: user!.id, service }), 'sourceId'), (group) =>
    lists
      .where({ id: group.map(({ listId }) => listId), deprecated_at: null })
      .filter(({ id }) => grantOf(holder, 'list', id))
      .map((list) => pick(list, 'id', 'shortId', 'name', 'created_at')),
  );
}
