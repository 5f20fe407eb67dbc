import { isMatch, pick } from 'lodash-es';
import type { ShortId, Uuid } from '../../src/shared/records';
import { automations } from '../automations/store';
import { elements, lists, views, workspaces } from '../db/tables';
import { entriesNamingFiles, type StoredEntry } from '../entries/store';
import { entryWritten } from '../events';
import { perRequest } from '../http/caller';
import { mayReadFile } from './downloads';
import { filePlaces, files, type HomeOfFile } from './files';

/**
 * Texts can show files of other lists, since people copy them with their pictures. Whoever may read such a file shows it to everybody who can
 * read the text, and it stays there when its own list is deleted. The address of a file that its writer may not read has no effect, also if
 * somebody else changes the rest of the text or copies it.
 */

/** The short id cannot be guessed. Anybody can write a number. */
const address = /\/files\/([a-z][a-z\d]{9})(?![\w-])/gi;
type Names = ReadonlySet<ShortId>;
export const filesShownIn = (text: string): Names => new Set([...text.matchAll(address)].map(([, shortId]) => shortId));

/** Opens the files in a new text, as far as the caller may read them. */
export function showFiles(
  { listId = null, workspaceId = null }: Partial<HomeOfFile>,
  text: string,
  findFormer: () => Names = () => new Set(),
): void {
  if ((!listId && !workspaceId) || !text.includes('/files/')) return;
  const place = { listId, workspaceId };
  const added = files
    .where({ shortId: [...filesShownIn(text)] })
    .filter((file) => !isMatch(file, listId ? { listId } : place))
    .filter((file) => !filePlaces.first({ fileId: file.id, ...place }) && mayReadFile(file));
  if (!added.length) return;
  const former = findFormer();
  for (const { id, shortId } of added) if (!former.has(shortId)) filePlaces.insert({ fileId: id, ...place });
}

export const textsOf = (entry: StoredEntry): string =>
  Object.entries(entry)
    .flatMap(([key, value]) => (value && key.endsWith('_text') ? value : []))
    .join('\n');

/** Returns everything in a list or workspace that can show files, except for one record. */
export function textsAt({ listId, workspaceId }: Partial<HomeOfFile>, exceptUuid?: Uuid): string {
  const isOther = ({ uuid }: { uuid: Uuid }) => uuid !== exceptUuid;
  const others = listId
    ? [
        ...lists.where({ id: listId }),
        ...elements.where({ listId }),
        ...views.where({ listId }),
        ...automations.where({ watchedListId: listId }),
      ]
    : [...workspaces.where({ id: workspaceId! }), ...views.where({ workspaceId })];
  const entries = listId ? entriesNamingFiles(listId) : [];
  return [...entries.filter(isOther).map(textsOf), ...others.filter(isOther).map((record) => JSON.stringify(record))].join('\n');
}

/** What the texts of a place showed before this request added records there. */
const formerNames = perRequest(() => new Map<string, Names>());

function namesAt(home: Partial<HomeOfFile>, addedUuid: Uuid): Names {
  const key = JSON.stringify(home);
  const known = formerNames().get(key) ?? filesShownIn(textsAt(home, addedUuid));
  formerNames().set(key, known);
  return known;
}

/** The server also copies texts within a list, such as those of a recurrence. These show nothing new. */
const showNewFiles = <Row extends { uuid: Uuid }>(home: Partial<HomeOfFile>, textOf: (record: Row) => string, record: Row, before?: Row) =>
  showFiles(home, textOf(record), () => (before ? filesShownIn(textOf(before)) : namesAt(home, record.uuid)));

entryWritten.listen((entry, before) => showNewFiles({ listId: entry.listId }, textsOf, entry, before));
automations.onWrite((automation, before) => showNewFiles({ listId: automation.watchedListId }, JSON.stringify, automation, before));
elements.onWrite((element, before) => showNewFiles({ listId: element.listId }, JSON.stringify, element, before));
lists.onWrite((list, before) => showNewFiles({ listId: list.id }, JSON.stringify, list, before));
views.onWrite((view, before) => showNewFiles(pick(view, 'listId', 'workspaceId'), JSON.stringify, view, before));
workspaces.onWrite((workspace, before) => showNewFiles({ workspaceId: workspace.id }, JSON.stringify, workspace, before));
