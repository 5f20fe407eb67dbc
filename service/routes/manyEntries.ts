import { compact, differenceBy, intersectionBy, map, unionBy, uniq } from 'lodash-es';
import { CODES, type EntryChange, type List, type UndoneStep } from '../../src/shared/records';
import { entryValueKey } from '../../src/shared/utils/entries/entryValue';
import { isLive, sortEntries } from '../../src/shared/utils/views/listData';
import { demand, type Grant, refuseVisitors } from '../access/rights';
import { recordActivity } from '../activity/activities';
import { eraseHistory } from '../activity/comments';
import { lists } from '../db/tables';
import { type BulkChange, changeMany, copyEntries, moveToList } from '../entries/bulk';
import {
  changeEntry,
  deleteForGood,
  demandFew,
  givenEntry,
  makeSubentries,
  oneOrMany,
  removeEntries,
  restoreEntries,
} from '../entries/changes';
import { filterTree, order } from '../entries/queryParameters';
import { makeNextOfFiled } from '../entries/recurrence';
import { findReachable, findVisible, listRowsOf, selectEntries, toEntries, toEntry, touchedPerList, visibleOf } from '../entries/responses';
import { adjustDates, criticalPaths } from '../entries/schedule';
import { archive, undoStep, withoutChanged } from '../entries/steps';
import { entriesOf, getEntry, getEntryByUuid, type StoredEntry, touchedEntries, writeEntry } from '../entries/store';
import { taskDataOf } from '../entries/tasks';
import { findRemainingPlace, keepSeenParent, moveInTree, parentIn } from '../entries/trees';
import { deleteFilesOf } from '../files/unusedFiles';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import {
  allId,
  boolean,
  type Check,
  fields,
  integer,
  json,
  listOf,
  oneOf,
  optional,
  orNull,
  recordOf,
  stamp,
  text,
  uuid,
} from '../http/parameters';
import { syncEntries } from '../http/pushes';
import { route } from '../http/route';
import { elementsOf, findVisibleElement, isOfCategory } from '../lists/elements';

const { activityTypes } = CODES;

const selection = { listEntryUuids: listOf(uuid), filter: optional(orNull(filterTree)) };

/** Returns all entries of the list that this request has changed. */
const allTouched = (list: List) => touchedPerList()[list.id] ?? [];

function findTree(list: List, grant: Grant, allId: string | number) {
  const element = findVisibleElement(list.id, allId, grant);
  if (!isOfCategory('Subentries')(element)) throw failure('API_VALIDATION_FAILED', 'The field holds no subentries.');
  return element;
}

/** The sibling to insert after. Absent means the last position, and "null" the first. */
const anchor = { beforeAnchorUuid: optional(text) };
const anchorOf = ({ beforeAnchorUuid }: { beforeAnchorUuid?: string }) =>
  beforeAnchorUuid === undefined ? undefined : beforeAnchorUuid === 'null' ? null : uuid(beforeAnchorUuid, 'beforeAnchorUuid');

/** Limited, since the path of an entry contains all its ancestors. */
const MAXIMAL_DEPTH = 200;
const depth: Check<number> = (value, name) => {
  const levels = integer(value, name);
  if (levels > MAXIMAL_DEPTH) throw failure('API_VALIDATION_FAILED', `"${name}" must be ${MAXIMAL_DEPTH} at most.`);
  return levels;
};
const wrapper = fields({ entry: givenEntry, targetDepth: optional(orNull(depth)) });

const scheduleFields = (list: List, grant: Grant, { dependencyElementAllId, dateElementAllId }: Record<string, string>) => {
  const [dependencies, date] = [dependencyElementAllId, dateElementAllId].map((id) => findVisibleElement(list.id, id, grant));
  if (!isOfCategory('Dependencies')(dependencies) || !isOfCategory('Date')(date))
    throw failure('API_VALIDATION_FAILED', 'The fields do not fit.');
  return { dependencies, date };
};

/** Includes entries named in the request even if somebody has archived them in the meantime. Visitors never see archived entries. */
const withNamed = (selected: readonly StoredEntry[], { isPublic }: Grant, isInverted: boolean) =>
  isInverted || isPublic ? selected.filter(isLive) : selected;

const count = (entries: readonly StoredEntry[], list: List, type: (typeof activityTypes)[keyof typeof activityTypes]) => {
  if (entries.length) recordActivity({ type, list, ...oneOrMany(entries) });
};

export default [
  route('POST /api/v1/lists/:listAllId/entries/:entryAllId/elements/:elementAllId/subentries', 'list: createListEntries', {
    query: anchor,
    body: givenEntry,
    handle({ list, grant, params, query, body }) {
      const parent = findReachable(list, grant, params.entryAllId);
      const place = { parent, element: findTree(list, grant, params.elementAllId), anchor: anchorOf(query) };
      const [subentry] = makeSubentries(list, grant, place, [{ entry: body }], { isSent: true });
      return { parentEntry: toEntry(found(getEntry(parent.id))), subentry: toEntry(subentry) };
    },
  }),
  route('POST /api/v1/lists/:listAllId/entries/:entryAllId/elements/:elementAllId/subentries-bulk', 'list: createListEntries', {
    query: anchor,
    body: listOf(wrapper),
    handle({ list, grant, params, query, body }) {
      demandFew(grant, body);
      const parent = findReachable(list, grant, params.entryAllId);
      const place = { parent, element: findTree(list, grant, params.elementAllId), anchor: anchorOf(query) };
      const subentries = makeSubentries(list, grant, place, body, { isSent: true });
      return { parentEntry: toEntry(found(getEntry(parent.id))), subentries: toEntries(list.id, subentries) };
    },
  }),
  route('PUT /api/v1/lists/:listAllId/entries/:entryAllId/path', 'list: updateListEntries', {
    body: { elementAllId: allId, beforeAnchorAllId: orNull(allId), targetDepth: depth, connected: optional(boolean) },
    handle({ list, grant, params, body, formerValues: { parentUuid } }) {
      const entry = findReachable(list, grant, params.entryAllId);
      const anchor = body.beforeAnchorAllId === null ? null : findReachable(list, grant, body.beforeAnchorAllId);
      const tree = findTree(list, grant, body.elementAllId);
      const place = { anchor, depth: body.targetDepth, connected: body.connected ?? false };
      const parentOf = ({ id }: StoredEntry) => parentIn(found(getEntry(id)), tree);
      const formerParent = parentOf(entry);
      // Somebody else may remove an entry while a client is offline. Refusing the move would hold up all its later changes.
      const remaining = findRemainingPlace(entry, tree, place);
      const [seenParent] = typeof parentUuid === 'string' ? findVisible(list.id, [parentUuid]) : [];
      const target = seenParent ? keepSeenParent(entry, tree, remaining, found(getEntryByUuid(seenParent))) : remaining;
      if (!entry.deprecated_at) moveInTree(entry, tree, target);
      const removed = [entry, anchor].filter((held) => held?.deprecated_at);
      // If too many entries moved, return those that determine the places of the others: the sender is not told to reload the list.
      const decisive = compact([entry, formerParent, parentOf(entry)]).map(({ id }) => found(getEntry(id)));
      const changed = touchedPerList()[list.id] ?? toEntries(list.id, uniq(decisive));
      return { entries: unionBy(changed, toEntries(list.id, compact(removed)), 'uuid') };
    },
  }),
  route(
    'PUT /api/v1/lists/:listAllId/entries/:entryAllId/checklists/:checklistUuid/convert-to-subentries/:elementAllId',
    'list: updateListEntries',
    {
      handle({ list, grant, params }) {
        demand('createListEntries', 'list', list.id);
        const parent = findReachable(list, grant, params.entryAllId);
        const element = findTree(list, grant, params.elementAllId);
        const checklist = found(parent.checklists.find(({ uuid }) => uuid === params.checklistUuid));
        const task = taskDataOf(list);
        const title = found(elementsOf(list.id).find(({ isPrimary }) => isPrimary));
        const given = checklist.items.map(({ text, checked }) => ({
          entry: {
            [entryValueKey(title, 'text')]: text,
            ...(task?.todo && task.done ? { [task.listElementKey]: [checked ? task.done.id : task.todo.id] } : {}),
          },
        }));
        if (given.length) makeSubentries(list, grant, { parent, element }, given);
        const checklists = parent.checklists.filter(({ uuid }) => uuid !== checklist.uuid);
        changeEntry(list, grant, found(getEntry(parent.id)), { checklists });
        syncEntries(list.id, { toSender: true });
        return { listEntry: toEntry(found(getEntry(parent.id))) };
      },
    },
  ),

  route('POST /api/v1/lists/:listAllId/entries/delete/filter', 'list: deprecateListEntries', {
    body: {
      ...selection,
      shouldDeleteAll: optional(boolean),
      removeEntriesFromReferences: optional(boolean),
      deprecatedAt: optional(orNull(stamp)),
    },
    handle({ list, formerValues, body: { shouldDeleteAll = false, removeEntriesFromReferences, deprecatedAt, ...wanted } }) {
      const selected = selectEntries(list, wanted, shouldDeleteAll, formerValues).filter((entry) => !entry.deprecated_at);
      const entries = withoutChanged(selected);
      const removal = { deprecatedAt: deprecatedAt ?? undefined };
      if (removeEntriesFromReferences) archive(list, entries, { ...removal, isUnlinked: true });
      else {
        removeEntries(list, entries, removal);
        count(entries, list, activityTypes.DEPRECATED_AT);
      }
      return allTouched(list);
    },
  }),
  route('POST /api/v1/lists/:listAllId/deprecated-entries/restore/filter', 'list: deprecateListEntries', {
    body: { ...selection, shouldRestoreAll: optional(boolean) },
    handle({ list, body: { shouldRestoreAll = false, ...wanted } }) {
      const mayReturn = ({ deprecated_at, isMoved }: StoredEntry) => deprecated_at && !(shouldRestoreAll && isMoved);
      const entries = selectEntries(list, wanted, shouldRestoreAll).filter(mayReturn);
      restoreEntries(list, entries);
      count(entries, list, activityTypes.RESTORED_AT);
      return allTouched(list);
    },
  }),
  route('POST /api/v1/lists/:listAllId/deprecated-entries/delete/filter', 'list: deprecateListEntries', {
    body: { ...selection, shouldDeleteAll: optional(boolean) },
    handle({ list, grant, body: { shouldDeleteAll = false, ...wanted } }) {
      refuseVisitors(grant);
      const entries = selectEntries(list, wanted, shouldDeleteAll).filter((entry) => entry.deprecated_at);
      const response = toEntries(list.id, entries);
      makeNextOfFiled(entries);
      deleteForGood(list, entries);
      deleteFilesOf(list, entries);
      eraseHistory(list, 'listEntryId', map(entries, 'id'));
      if (entries.length) recordActivity({ type: activityTypes.DELETED_AT, list, count: entries.length });
      return { entries: response };
    },
  }),
  route('POST /api/v1/lists/:listAllId/entries/copy/filter', 'list: createListEntries', {
    body: { ...selection, shouldCopyAll: optional(boolean) },
    handle({ list, grant, formerValues, body: { shouldCopyAll = false, ...wanted } }) {
      demand('getListEntries', 'list', list.id);
      const selected = selectEntries(list, wanted, shouldCopyAll, formerValues);
      demandFew(grant, selected);
      const copies = copyEntries(list, grant, withNamed(selected, grant, shouldCopyAll));
      return toEntries(
        list.id,
        copies.map(({ id }) => found(getEntry(id))),
      );
    },
  }),

  route('PUT /api/v1/lists/:listAllId/elements/:elementAllId/entries/filter/:bulkAction', 'list: updateListEntries', {
    query: { include: optional(text) },
    body: {
      ...selection,
      selectAll: optional(boolean),
      value: optional(json),
      replaceWith: optional(json),
      returnLimit: optional(orNull(integer)),
    },
    handle({ list, grant, params, query, formerValues, body: { selectAll = false, value, replaceWith, returnLimit, ...wanted } }) {
      const action = oneOf(...Object.values(CODES.bulkActions))(params.bulkAction, 'bulkAction');
      const entries = selectEntries(list, wanted, selectAll, formerValues).filter((entry) => !entry.deprecated_at);
      const change: BulkChange = { action, value: value ?? null, replaceWith: replaceWith ?? null };
      changeMany(list, grant, findVisibleElement(list.id, params.elementAllId, grant), entries, change);
      const changed = touchedEntries().filter(({ listId }) => listId === list.id);
      const visible = visibleOf(list.id, changed);
      const shown = toEntries(list.id, visible.slice(0, returnLimit ?? 100));
      if (query.include !== 'entries') return shown;
      const withheld = differenceBy(intersectionBy(changed, entries, 'id'), visible, 'id');
      return { entries: shown, withheldUuids: map(withheld, 'uuid') } satisfies Partial<EntryChange>;
    },
  }),
  route('PUT /api/v1/lists/:listAllId/entries/undo-step', 'list: getListEntries', {
    handle({ list, grant }): UndoneStep {
      const kept = undoStep(list, grant, text(caller().undone, 'undone'));
      return { entries: Object.values(touchedPerList()).flatMap((entries) => entries ?? []), ...(kept && { kept }) };
    },
  }),

  route('PUT /api/v1/lists/:listAllId/entries/save-volatile-sort-order', 'list: updateListEntries', {
    body: { orderBy: order },
    handle({ list, body }) {
      const data = listRowsOf(list);
      const ordered = sortEntries(data, data.listEntries.filter(isLive), body.orderBy);
      ordered.forEach(({ id, sortOrder }, index) => {
        if (sortOrder !== index + 1) writeEntry(id, { sortOrder: index + 1 });
      });
      return toEntries(list.id, visibleOf(list.id, [...entriesOf(list.id).values()]));
    },
  }),

  route('PUT /api/v1/lists/:sourceListAllId/moveToList/:targetListAllId', 'list: getListEntries', {
    body: {
      ...selection,
      shouldMoveAll: optional(boolean),
      deprecateSourceEntries: optional(boolean),
      listEntryUuidMap: optional(orNull(recordOf(uuid))),
      suggestionsMap: optional(orNull(recordOf(orNull(text)))),
      confirmedElements: optional(orNull(listOf(uuid))),
    },
    handle({ list, grant, params, body: { listEntryUuids, filter, shouldMoveAll = false, deprecateSourceEntries = true, ...move } }) {
      const target = found(lists.find(params.targetListAllId));
      const targetGrant = demand('createListEntries', 'list', target.id);
      if (deprecateSourceEntries) demand('deprecateListEntries', 'list', list.id);
      const selected = selectEntries(list, { listEntryUuids, filter }, shouldMoveAll);
      demandFew(targetGrant, selected);
      return toEntries(
        target.id,
        moveToList({ list, grant }, { list: target, grant: targetGrant }, withNamed(selected, grant, shouldMoveAll), {
          deprecateSourceEntries,
          isWhole: shouldMoveAll && !filter && !listEntryUuids.length,
          ...move,
        }),
      );
    },
  }),

  route('PUT /api/v1/lists/:listAllId/dependencies/:dependencyElementAllId/dates/:dateElementAllId', 'list: updateListEntries', {
    body: { strategy: optional(orNull(text)) },
    handle: ({ list, grant, params }) => toEntries(list.id, adjustDates(list, grant, scheduleFields(list, grant, params))),
  }),
  route(
    'GET /api/v1/lists/:listAllId/dependencies/:dependencyElementAllId/dates/:dateElementAllId/critical-paths',
    'list: getListEntries',
    {
      handle: ({ list, grant, params }) => criticalPaths(list, scheduleFields(list, grant, params)),
    },
  ),
];
