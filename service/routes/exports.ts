import { asSeenBy, may } from '../access/rights';
import { filterTree, order } from '../entries/queryParameters';
import { type ListExport, listFiles, toCsv, toDocument, toNotes, toPlainNotes } from '../exports/exports';
import { drawNotes } from '../exports/notesPdf';
import { caller } from '../http/caller';
import { boolean, type Check, inJson, integer, listOf, oneOf, optional, orNull, text, uuid } from '../http/parameters';
import { Reply } from '../http/replies';
import { route } from '../http/route';
import { visibleLists } from '../lists/workspaces';

const character: Check<string> = (value, name) => oneOf(',', ';', ':', ' ', '\t', '|')(value, name);
const selection = { filter: optional(orNull(inJson(filterTree))), orderBy: optional(orNull(inJson(order))) };

export default [
  route('GET /api/v1/lists/:listAllId/simple-export', 'list: getListEntries', {
    query: {
      ...selection,
      exportFormat: optional(oneOf('plain', 'pdf')),
      showTaskCheckbox: optional(boolean),
      dateFormat: optional(text),
      includedElementIds: optional(listOf(integer)),
      includeChecklists: optional(boolean),
      delimiter: optional(text),
    },
    handle({ list, query: { exportFormat, delimiter, ...wanted } }) {
      const notes = toNotes(list, wanted);
      if (exportFormat !== 'pdf') return { plain: toPlainNotes(notes, delimiter) };
      return new Reply(drawNotes(list.name, notes), { 'content-type': 'application/pdf', 'x-content-type-options': 'nosniff' });
    },
  }),

  route('GET /api/v1/lists/:listId/export', 'list: getListEntries', {
    query: {
      ...selection,
      exportFormat: oneOf('csv', 'json'),
      dateFormat: optional(text),
      elementOrder: optional(listOf(uuid)),
      hiddenElements: optional(listOf(uuid)),
      includeRichText: optional(boolean),
      includeComments: optional(boolean),
      includeChecklists: optional(boolean),
      includeDeprecatedEntries: optional(boolean),
      quoted: optional(boolean),
      delimiter: optional(character),
    },
    handle: ({ list, query: { exportFormat, ...wanted } }) =>
      exportFormat === 'csv' ? { string: toCsv(list, wanted) } : toDocument(list, wanted),
  }),

  route('GET /api/v1/workspaces/:workspaceId/export', 'workspace: getWorkspace', {
    query: {
      exportFormat: oneOf('json'),
      filter: selection.filter,
      includeComments: optional(boolean),
      includeDeprecatedEntries: optional(boolean),
    },
    handle({ workspace, query: { exportFormat: _, ...wanted } }) {
      const { holder } = caller();
      const { id, uuid, name, description, created_at } = asSeenBy(holder, workspace);
      const lists = visibleLists(holder, id).filter((list) => may(holder, 'getListEntries', 'list', list.id));
      return { id, uuid, name, description, created_at, lists: lists.map((list) => toDocument(list, wanted satisfies ListExport)) };
    },
  }),

  route('POST /api/v1/lists/:listAllId/export-files', 'list: getListFiles', {
    body: { filter: optional(orNull(filterTree)), includeDeprecatedEntries: optional(boolean) },
    handle: ({ list, body }) => listFiles(list, body),
  }),
];
