import { groupBy, pick } from 'lodash-es';
import type { TodoImportGroup, TrelloImportData, Uuid, Workspace, WorkspaceWithLists } from '../../src/shared/records';
import { isOfEdition } from '../../src/shared/utils/isOfEdition';
import { grantOf } from '../access/rights';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { boolean, type Check, fields, filledText, listOf, oneOf, optional, text, uuid } from '../http/parameters';
import { route } from '../http/route';
import { finishImports, importedLists, pushToSender, startImport } from '../imports/backgroundImports';
import { importCsv, previewCsv } from '../imports/csv';
import { asanaProjects, todoGroups, trelloBoards } from '../imports/sampleAccounts';
import { fillTaskList, type ImportedList, makeTaskList, type TaskService } from '../imports/taskLists';
import { wunderlistExport } from '../imports/wunderlist';
import { makeWorkspace, workspacesWithLists } from '../lists/workspaces';
import { consentPage, demandToken } from '../standIns/consent';

export const due = finishImports;

type Target = Omit<Workspace, 'lists'>;

const MAXIMAL_LISTS = 100;
const DEFAULT_WORKSPACE = 'Imported lists';

function newWorkspace(name: string, uuid?: Uuid): WorkspaceWithLists {
  const user = caller().user!;
  return makeWorkspace(user, { uuid, name, organizationId: user.organizationId });
}

function defaultWorkspace(): Target {
  const { holder, appType } = caller();
  const takesLists = (workspace: Target) =>
    isOfEdition(workspace, appType) && grantOf(holder, 'workspace', workspace.id)?.permissions.includes('createListsInWorkspace');
  return workspacesWithLists(holder).find(takesLists) ?? newWorkspace(DEFAULT_WORKSPACE);
}

/** Declares both routes of an import: into a given workspace, or into "default", which is created only when the handler needs it. */
function intoWorkspace<Body>(name: string, check: Check<Body>, handle: (body: Body, getWorkspace: () => Target) => unknown) {
  const body: Check<unknown> = check;
  return [
    route(`POST /api/v1/workspaces/:workspaceAllId/lists/import/${name}`, 'workspace: createListsInWorkspace', {
      body,
      handle({ workspace, user, body }) {
        if (!user) throw failure('UNAUTHENTICATED');
        return handle(body as Body, () => workspace);
      },
    }),
    route(`POST /api/v1/workspaces/default/lists/import/${name}`, 'user', {
      body,
      handle: ({ body }) => handle(body as Body, defaultWorkspace),
    }),
  ];
}

function importList(workspace: Target, service: TaskService, source: ImportedList, uuid?: Uuid) {
  const list = makeTaskList(workspace, service, source, uuid ? { uuid } : {});
  fillTaskList(list, service, source.tasks);
  return pushToSender(list);
}

const pickById = <Sample extends { id: string }>(samples: Sample[], id: string) => found(samples.find((sample) => sample.id === id));

const todoFolders = listOf(fields({ id: text, uuid: optional(uuid) }), MAXIMAL_LISTS);

function importFolders(workspace: Target, folders: ReturnType<typeof todoFolders>, includeCompletedTasks: boolean) {
  const all = todoGroups().flatMap((group) => group.folders);
  return folders.map(({ id, uuid }) => {
    const { name, tasks } = pickById(all, id);
    return importList(workspace, 'mstodo', { name, tasks: tasks.filter(({ isDone }) => includeCompletedTasks || !isDone) }, uuid);
  });
}

/** The token is sent only to the phone app, never to a web site or a script URL. */
const appUrl: Check<string> = (value, name) => {
  const url = text(value, name);
  if (!/^[a-z][a-z\d.+-]*:\/\/\/integrations\/mstodo$/.test(url) || /^(https?|wss?|ftp|file|javascript|vbscript|data|blob):/.test(url)) {
    throw failure('API_VALIDATION_FAILED', `"${name}" must be the phone app's own URL.`);
  }
  return url;
};

const csv = { csvString: text, delimiter: oneOf('automatic', ',', ';', ':', ' ', '\t'), shouldUseFirstRowAsHeader: boolean };

export default [
  ...intoWorkspace('csv/preview', fields({ ...csv, name: optional(text) }), (body) => previewCsv(body, body.name)),
  ...intoWorkspace('csv', fields({ ...csv, list: fields({ name: filledText, uuid: optional(uuid) }) }), (body, getWorkspace) => ({
    list: pushToSender(importCsv(getWorkspace(), body.list, body)),
  })),

  route('GET /api/v1/imports/trello/data', 'user', {
    query: { trelloToken: text },
    handle({ query }): TrelloImportData {
      demandToken('trello', query.trelloToken);
      return {
        boards: trelloBoards().map(({ id, name, organization }) => ({ id, name, organization, idOrganization: organization?.id ?? null })),
        existingListsByBoardId: importedLists('trello'),
      };
    },
  }),
  ...intoWorkspace(
    'trello',
    fields({ trelloToken: text, trelloBoards: listOf(fields({ id: text, uuid }), MAXIMAL_LISTS) }),
    (body, getWorkspace) => {
      demandToken('trello', body.trelloToken);
      for (const { id, uuid } of body.trelloBoards) startImport(getWorkspace(), 'trello', pickById(trelloBoards(), id), uuid);
    },
  ),

  route('GET /api/v1/users/me/oauth/asana', 'user', { cookie: true, handle: () => consentPage('asana') }),
  ...intoWorkspace(
    'asana',
    fields({ asanaToken: text, asanaProjects: listOf(fields({ gid: text, uuid }), MAXIMAL_LISTS) }),
    (body, getWorkspace) => {
      demandToken('asana', body.asanaToken);
      for (const { gid, uuid } of body.asanaProjects) startImport(getWorkspace(), 'asana', pickById(asanaProjects(), gid), uuid);
    },
  ),

  route('GET /api/v1/users/me/oauth/mstodo', 'user', {
    cookie: true,
    query: { redirectUrl: optional(appUrl) },
    handle: ({ query }) => consentPage('mstodo', query.redirectUrl),
  }),
  route('GET /api/v1/imports/mstodo/data', 'user', {
    query: { token: text },
    handle({ query }): TodoImportGroup[] {
      demandToken('mstodo', query.token);
      return todoGroups().map(({ id, name, folders }) => ({ id, name, folders: folders.map((folder) => pick(folder, 'id', 'name')) }));
    },
  }),
  ...intoWorkspace('mstodo', fields({ token: text, folders: todoFolders, includeCompletedTasks: boolean }), (body, getWorkspace) => {
    demandToken('mstodo', body.token);
    return importFolders(getWorkspace(), body.folders, body.includeCompletedTasks);
  }),
  route('POST /api/v1/workspaces/import/mstodo', 'user', {
    body: {
      token: text,
      groups: listOf(fields({ id: text, uuid: optional(uuid), folders: todoFolders }), todoGroups().length),
      includeCompletedTasks: boolean,
    },
    handle({ body }): WorkspaceWithLists[] {
      demandToken('mstodo', body.token);
      return body.groups.map(({ id, uuid, folders }) => {
        const workspace = newWorkspace(pickById(todoGroups(), id).name, uuid);
        return { ...workspace, lists: importFolders(workspace, folders, body.includeCompletedTasks) };
      });
    },
  }),

  ...intoWorkspace('wunderlist', wunderlistExport, (sources, getWorkspace) =>
    sources.map((source) => importList(getWorkspace(), 'wunderlist', source)),
  ),
  route('POST /api/v1/workspaces/import/wunderlist', 'user', {
    body: wunderlistExport,
    handle: ({ body }): WorkspaceWithLists[] =>
      // the prefix keeps folders with numeric names in the order of the file
      Object.values(groupBy(body, ({ folder }) => `/${folder?.directoryPath ?? ''}`)).map((sources) => {
        const workspace = newWorkspace(sources[0].folder?.title ?? DEFAULT_WORKSPACE);
        return { ...workspace, lists: sources.map((source) => importList(workspace, 'wunderlist', source)) };
      }),
  }),
];
