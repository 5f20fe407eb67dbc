import { pick } from 'lodash-es';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { changeableKeysOfLists } from '../shared/changes';
import type { List, MovedEntry } from '../shared/records';
import { path } from '../shared/urls';
import { validateParameters } from '../shared/utils/validateParameters';
import type { ListExportRequest, SimpleListExportRequest } from './contracts';

const allId = { type: ['number', 'string'] } as const;
const optional = <Type extends 'string' | 'object' | 'array' | 'boolean'>(type: Type) => ({ type: [type, 'undefined'] }) as const;

const exportParameters = {
  listId: allId,
  filter: optional('object'),
  includeDeprecatedEntries: { type: 'boolean', default: false },
  exportFormat: { type: 'string' },
  dateFormat: { type: 'string' },
  includeRichText: { type: 'boolean', default: true },
  includeComments: { type: 'boolean', default: true },
  includeChecklists: { type: 'boolean', default: true },
  quoted: { type: 'boolean', default: false },
  delimiter: { type: 'string', default: ',' },
  elementOrder: optional('array'),
  hiddenElements: optional('array'),
  orderBy: { type: ['array', 'object', 'null'], default: null },
} as const;

const simpleExportParameters = {
  listAllId: allId,
  showTaskCheckbox: { type: 'boolean', default: true },
  dateFormat: optional('string'),
  filter: optional('object'),
  orderBy: optional('array'),
  includedElementIds: optional('array'),
  includeChecklists: optional('boolean'),
  delimiter: optional('string'),
  exportFormat: optional('string'),
} as const;

module('kelbro.models').factory(
  'ListModelService',
  inject(['TavrinRest'], (TavrinRest) => {
    /** Resolves with raw bytes, a text or a record, depending on the format. */
    const exportAs = <Exported>(format: string | undefined, url: string, query: object) =>
      TavrinRest.get<Exported>(url, { ...query }, format === 'pdf' ? { responseType: 'arraybuffer' } : undefined);

    return {
      getList: (listAllId) => TavrinRest.get(path`lists/${listAllId}`),
      getCollapsedListPermission: ({ id }) => TavrinRest.get(path`lists/${id}/collapsedListPermission`),
      getInvitesForList: (listAllId) => TavrinRest.get(path`lists/${listAllId}/invites`),
      createInviteForList: (listAllId, invite) => TavrinRest.post(path`lists/${listAllId}/invites`, invite),

      importTrello: (workspaceAllId, options) => TavrinRest.post(path`workspaces/${workspaceAllId}/lists/import/trello`, options),
      importWunderlistLists: (workspaceAllId, options) =>
        TavrinRest.post(path`workspaces/${workspaceAllId}/lists/import/wunderlist`, options),
      importWunderlistFolders: (options) => TavrinRest.post('workspaces/import/wunderlist', options),
      importAsana: (workspaceAllId, options) => TavrinRest.post(path`workspaces/${workspaceAllId}/lists/import/asana`, options),
      importMSTodoFolders: (workspaceAllId, options) => TavrinRest.post(path`workspaces/${workspaceAllId}/lists/import/mstodo`, options),
      importMSTodoGroups: (options) => TavrinRest.post('workspaces/import/mstodo', options),
      importCsv: (workspaceAllId, options) => TavrinRest.post(path`workspaces/${workspaceAllId}/lists/import/csv`, options),
      previewCsv: (workspaceAllId, options) => TavrinRest.post(path`workspaces/${workspaceAllId}/lists/import/csv/preview`, options),

      updateList: (listAllId, changes) => TavrinRest.put(path`lists/${listAllId}`, pick(changes, changeableKeysOfLists)),
      changeVisibility: (listAllId, visibility) => TavrinRest.put(path`lists/${listAllId}/visibility`, { visibility }),

      cloneListTemplate(parameters) {
        const { listAllId, workspaceAllId, payload } = validateParameters(parameters, {
          listAllId: allId,
          workspaceAllId: allId,
          payload: { type: 'object' },
        });
        return TavrinRest.post(path`clone/template/list/${listAllId}/workspace/${workspaceAllId}`, payload);
      },

      getLastTargetList(parameters) {
        const { listAllId } = validateParameters(parameters, { listAllId: allId });
        return TavrinRest.get(path`lists/${listAllId}/lastTargetList`);
      },

      findMovedEntry: (entryAllId) => TavrinRest.get<MovedEntry>(path`entries/${entryAllId}/moved`).catch(() => null),

      getListElementMapSuggestions(parameters) {
        const { sourceListAllId, targetListAllId } = validateParameters(parameters, { sourceListAllId: allId, targetListAllId: allId });
        return TavrinRest.get(path`lists/${sourceListAllId}/elementMappingSuggestions/${targetListAllId}`);
      },

      exportList(parameters: ListExportRequest) {
        const { listId, ...query } = validateParameters(parameters, exportParameters);
        const orderBy = query.orderBy === null ? null : JSON.stringify(query.orderBy);
        return exportAs(query.exportFormat, path`lists/${listId}/export`, { ...query, orderBy });
      },

      exportListSimple(parameters: SimpleListExportRequest) {
        const { listAllId, ...query } = validateParameters(parameters, simpleExportParameters);
        const url = path`lists/${listAllId}/simple-export`;
        return query.exportFormat === 'plain'
          ? exportAs<{ plain: string }>(query.exportFormat, url, query).then(({ plain }) => plain)
          : exportAs(query.exportFormat, url, query);
      },

      getDeprecatedLists: () =>
        TavrinRest.get<Record<string, List> | null>('users/me/deprecated-lists').then((lists) => Object.values(lists ?? {})),
    };
  }),
);
