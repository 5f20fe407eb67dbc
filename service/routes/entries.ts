import { isEmpty, pick } from 'lodash-es';
import { CODES, type List } from '../../src/shared/records';
import { mergeEntryValues } from '../../src/shared/utils/entries/mergeEntryTexts';
import { countEntries, filterAndPage, searchEntries } from '../../src/shared/utils/filters/filterAndPage';
import { buildKanbanTotals, buildKanbanViewData } from '../../src/shared/utils/views/kanbanViewData';
import { buildListViewData } from '../../src/shared/utils/views/listViewData';
import { buildTableAggregations } from '../../src/shared/utils/views/tableAggregations';
import { type Grant, refuseVisitors } from '../access/rights';
import { recordActivity } from '../activity/activities';
import { eraseHistory } from '../activity/comments';
import {
  boardKey,
  changeEntry,
  deleteForGood,
  demandFew,
  followUp,
  givenEntry,
  makeEntries,
  makeEntry,
  makePlace,
  removeEntries,
  restoreEntries,
} from '../entries/changes';
import { mergeChecklists } from '../entries/mergeChecklists';
import { changeWhereMoved } from '../entries/movedEntries';
import { filterTree, order } from '../entries/queryParameters';
import { makeNextOfFiled } from '../entries/recurrence';
import { findReachable, findReadable, listRowsOf, toEntries, toEntry, toEntryChange, toResponses, visibleOf } from '../entries/responses';
import { demandTaken } from '../entries/sentValues';
import { archive, withoutChanged } from '../entries/steps';
import { entriesByUuid, getEntry, type StoredEntry, writeEntry, writtenBy } from '../entries/store';
import { taskDataOf } from '../entries/tasks';
import { checklists, checkValues, withoutEmptied } from '../entries/values';
import { deleteFilesOf } from '../files/unusedFiles';
import {
  amount,
  boolean,
  fields,
  integer,
  listOf,
  number,
  optional,
  orNull,
  record,
  recordOf,
  stamp,
  text,
  uuid,
} from '../http/parameters';
import { route } from '../http/route';
import { boardDataOf } from '../lists/boards';

const { activityTypes } = CODES;

const filter = optional(orNull(filterTree));
const paging = { skip: optional(amount), limit: optional(amount) };
const scope = {
  allowDeprecated: optional(boolean),
  onlyDeprecated: optional(boolean),
  excludeListEntryUUIDs: optional(orNull(listOf(uuid))),
};
const withOthers = { include: optional(text) };
const board = {
  filter,
  elementIdX: integer,
  elementIdY: optional(orNull(integer)),
  aggregateParams: optional(orNull(fields({ elementId: integer, aggregateModus: text }))),
};

const removal = { deprecated_at: optional(stamp), removeEntriesFromReferences: optional(boolean) };

function restore(list: List, grant: Grant, id: string) {
  const entry = findReachable(list, grant, id);
  restoreEntries(list, [entry]);
  if (entry.deprecated_at) recordActivity({ type: activityTypes.RESTORED_AT, list, entry: getEntry(entry.id) });
  return toEntryChange(list, grant, entry.id);
}

export default [
  route('POST /api/v1/lists/:listAllId/entries', 'list: createListEntries', {
    body: givenEntry,
    handle: ({ list, grant, body }) => toEntry(makeEntry(list, grant, body, { isSent: true })),
  }),
  route('POST /api/v1/lists/:listAllId/entries-bulk', 'list: createListEntries', {
    body: listOf(givenEntry),
    handle({ list, grant, body }) {
      demandFew(grant, body);
      return toEntries(list.id, makeEntries(list, grant, body, { isSent: true }));
    },
  }),

  route('GET /api/v1/lists/:listAllId/entries/:entryAllId', 'list: getListEntries', {
    handle: ({ list, grant, params }) => toEntry(findReadable(list, grant, params.entryAllId)),
  }),
  route('PUT /api/v1/lists/:listAllId/entries/:entryAllId', 'list: updateListEntries', {
    query: withOthers,
    body: record,
    handle({ list, grant, params, query, body, formerValues, demandUnchanged }) {
      const before = findReachable(list, grant, params.entryAllId);
      demandUnchanged(before);
      const changedIn = changeWhereMoved(before, body, formerValues);
      const { values, keysOfBoth } = mergeEntryValues(before, body, formerValues);
      // whoever follows both lists is told once, where the entry is now
      const entry = changeEntry(list, grant, before, values, { isSent: true, isOneOfMany: Boolean(changedIn) });
      if (query.include !== 'entries') return { ...toEntry(entry), changedIn };
      // of a field that the caller does not see, the response must not even tell that there is another text
      const textsOf = (version: StoredEntry) => pick(toEntry(version), keysOfBoth);
      const former = keysOfBoth.length ? textsOf(before) : {};
      const change = toEntryChange(list, grant, entry.id);
      return {
        ...change,
        entry: change.entry && { ...change.entry, changedIn },
        ...(!isEmpty(former) && { textsOfBoth: { [entry.uuid]: { before: former, saved: textsOf(entry) } } }),
      };
    },
  }),
  route('PUT /api/v1/lists/:listAllId/entries/:entryAllId/checklists', 'list: updateListEntries', {
    body: { checklists },
    handle({ list, grant, params, body, formerValues }) {
      const before = findReachable(list, grant, params.entryAllId);
      const former = formerValues.checklists ? checklists(formerValues.checklists, 'checklists') : null;
      const changedIn = changeWhereMoved(before, body, { checklists: former });
      const merged = former ? mergeChecklists(former, body.checklists, before.checklists ?? []) : body.checklists;
      return { ...toEntry(changeEntry(list, grant, before, { checklists: merged }, { isOneOfMany: Boolean(changedIn) })), changedIn };
    },
  }),

  route('DELETE /api/v1/lists/:listAllId/entries/:entryAllId', 'list: deprecateListEntries', {
    query: withOthers,
    body: removal,
    handle({ list, grant, params, body: { deprecated_at, removeEntriesFromReferences } }) {
      const entry = findReadable(list, grant, params.entryAllId);
      const free = withoutChanged([entry]).filter((live) => !live.deprecated_at);
      const removal = { deprecatedAt: deprecated_at };
      if (removeEntriesFromReferences) archive(list, free, { ...removal, isUnlinked: true });
      else {
        removeEntries(list, free, removal);
        if (free.length) recordActivity({ type: activityTypes.DEPRECATED_AT, list, entry: getEntry(entry.id) });
      }
      return toEntryChange(list, grant, entry.id);
    },
  }),
  route('PUT /api/v1/lists/:listAllId/entries/:entryAllId/restore', 'list: deprecateListEntries', {
    query: withOthers,
    handle: ({ list, grant, params }) => restore(list, grant, params.entryAllId),
  }),
  route('POST /api/v1/lists/:listAllId/entries/:entryAllId/restore', 'list: deprecateListEntries', {
    query: withOthers,
    handle: ({ list, grant, params }) => restore(list, grant, params.entryAllId),
  }),
  route('DELETE /api/v1/lists/:listAllId/deprecated-entries/:entryAllId', 'list: deprecateListEntries', {
    handle({ list, grant, params }) {
      refuseVisitors(grant);
      const entry = findReachable(list, grant, params.entryAllId);
      const response = toEntry(entry);
      makeNextOfFiled([entry]);
      deleteForGood(list, [entry]);
      deleteFilesOf(list, [entry]);
      eraseHistory(list, 'listEntryId', [entry.id]);
      // without its title, which is often the name of a person
      recordActivity({ type: activityTypes.DELETED_AT, list, count: 1 });
      return { entry: response };
    },
  }),

  route('PUT /api/v1/lists/:listAllId/entries/:entryAllId/reorder', 'list: updateListEntries', {
    query: withOthers,
    body: {
      beforeAnchorUuid: optional(orNull(uuid)),
      shouldBeLastInGroup: optional(boolean),
      elementIdX: optional(orNull(integer)),
      elementIdY: optional(orNull(integer)),
      valuesX: optional(orNull(listOf(number))),
      valuesY: optional(orNull(listOf(number))),
    },
    handle({ list, grant, params, body }) {
      const before = findReachable(list, grant, params.entryAllId);
      const { beforeAnchorUuid = null, shouldBeLastInGroup = false, elementIdX, elementIdY, valuesX, valuesY } = body;
      const values = {
        ...(elementIdX ? { [boardKey(list.id, elementIdX)]: valuesX ?? [] } : {}),
        ...(elementIdY ? { [boardKey(list.id, elementIdY)]: valuesY ?? [] } : {}),
      };
      const isOnBoard = Object.keys(values).length > 0;
      const sortOrder = makePlace(list.id, before, { beforeAnchorUuid, shouldBeLastInGroup }, { isOnBoard });
      const taken = checkValues(list, grant, values, before);
      demandTaken({ list, grant, given: values, before, read: () => toEntry(before) }, taken);
      const after = writeEntry(before.id, { ...withoutEmptied(taken, values), sortOrder, ...writtenBy() });
      const toggledWith = followUp(list, before, after);
      if (isOnBoard) {
        recordActivity({ type: activityTypes.UPDATED_AT, list, entry: after, before, changedKeys: Object.keys(values), toggledWith });
      }
      return toEntryChange(list, grant, before.id);
    },
  }),

  route('GET /api/v1/lists/:listAllId/entriesViaUUIDs', 'list: getListEntries', {
    query: { uuids: optional(listOf(uuid)), allowDeprecated: optional(boolean) },
    handle({ list, query: { uuids = [], allowDeprecated = false } }) {
      const wanted = entriesByUuid(uuids).filter((entry) => entry.listId === list.id && (allowDeprecated || !entry.deprecated_at));
      return toEntries(list.id, visibleOf(list.id, wanted));
    },
  }),
  route('GET /api/v1/lists/:listAllId/entries/search', 'list: getListEntries', {
    query: { query: optional(text), elementId: optional(integer), limit: optional(amount) },
    handle: ({ list, query: { query = '', ...rest } }) => toResponses(searchEntries({ ...listRowsOf(list), query, ...rest })),
  }),
  route('POST /api/v1/lists/:listAllId/filter/listEntryIds', 'list: getListEntries', {
    body: { listEntryIds: listOf(integer), filter },
    handle({ list, body }) {
      const data = listRowsOf(list);
      const matching = filterAndPage({ ...data, filter: body.filter, allowDeprecated: true, limit: data.listEntries.length });
      const ids = new Set(matching.map(({ id }) => id));
      return body.listEntryIds.filter((id) => ids.has(id));
    },
  }),

  route('POST /api/v1/lists/:listAllId/entries/filter', 'list: getListEntries', {
    body: { filter, orderBy: optional(orNull(order)), ...paging, ...scope },
    handle: ({ list, body }) => toResponses(filterAndPage({ ...listRowsOf(list), ...body })),
  }),
  route('POST /api/v1/lists/:listAllId/entries/filter/total', 'list: getListEntries', {
    body: { filter, ...scope },
    handle: ({ list, body }) => countEntries({ ...listRowsOf(list), ...body }),
  }),
  route('POST /api/v1/lists/:listAllId/entries/filter/list', 'list: getListEntries', {
    body: { filter, ...paging, sort: optional(orNull(order)), taskStyle: optional(boolean) },
    handle({ list, body: { taskStyle, ...body } }) {
      const page = buildListViewData({ ...listRowsOf(list), ...body, taskData: taskStyle ? taskDataOf(list) : null });
      return { ...page, listEntries: toResponses(page.listEntries) };
    },
  }),
  route('POST /api/v1/lists/:listAllId/entries/filter/table-aggregations', 'list: getListEntries', {
    body: { filter, aggregate: optional(orNull(recordOf(orNull(text)))), ...scope },
    handle: ({ list, body: { aggregate, ...body } }) =>
      buildTableAggregations({ ...listRowsOf(list), ...body, ...(aggregate ? { aggregate } : {}) }),
  }),
  route('POST /api/v1/lists/:listAllId/entries/filter/kanban', 'list: getListEntries', {
    body: { ...board, orderBy: optional(orNull(order)), skipPerCategory: optional(amount), limitPerCategory: optional(amount) },
    handle({ list, body }) {
      const board = buildKanbanViewData({ ...boardDataOf(list), ...body });
      return { ...board, kanbanData: toResponses(board.kanbanData) };
    },
  }),
  route('POST /api/v1/lists/:listAllId/entries/filter/kanban-aggregations', 'list: getListEntries', {
    body: board,
    handle: ({ list, body }) => buildKanbanTotals({ ...boardDataOf(list), ...body }),
  }),
];
