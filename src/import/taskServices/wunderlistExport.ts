import { isPlainObject } from 'lodash-es';
import type { ListGroup, ListId } from './selection';

/** The properties of an exported list that the dialog uses. The server receives each list completely. */
export interface ExportedList {
  id: ListId;
  title: string;
  directoryPath?: string;
  folder?: { directoryPath: string; title: string } | null;
  tasks?: { completed?: boolean }[];
}

const isList = (value: ExportedList) => isPlainObject(value) && Array.isArray(value.tasks ?? []);

/** Returns the lists of an export file, or the translation id of the problem with it. */
export function parseExport(text: string): ExportedList[] | string {
  let data: unknown;
  try {
    data = JSON.parse(text);
  } catch {
    return 'WUNDERLIST_IMPORT.MALFORMED_DATA';
  }
  return Array.isArray(data) && data.every(isList) ? data : 'WUNDERLIST_IMPORT.INVALID_DATA';
}

export function groupByFolder(lists: readonly ExportedList[], names: { defaultFolder: string; inbox: string }): ListGroup[] {
  const groups = new Map<string, ListGroup>();
  for (const { id, title, directoryPath, folder } of lists) {
    const folderId = folder?.directoryPath ?? 'default';
    const group = groups.get(folderId) ?? { id: folderId, name: folder?.title ?? names.defaultFolder, lists: [] };
    const isInbox = directoryPath === 'inbox';
    group.lists.push({ id, name: isInbox ? names.inbox : title, iconClassNames: isInbox ? 'tvi tvi-mail' : 'tvi tvi-enumeration' });
    groups.set(folderId, group);
  }
  return [...groups.values()];
}

export const withoutCompletedTasks = (list: ExportedList): ExportedList => ({
  ...list,
  tasks: list.tasks?.filter((task) => task?.completed === false),
});
