import { difference, union, unionBy, without } from 'lodash-es';
import type { FileRecord, Uuid } from '../../../shared/records';
import { shorten } from '../../../shared/utils/text';
import { typed } from '../../../shared/utils/validateParameters';
import type { ActionDefinitions, EntryIdentifiers, StateTree } from '../../types';
import { action, type FamilyTools, getErrorMessageForFileUpload } from '../actionHandler';
import { type Entry, toValues, withValues } from '../entryRoutines/derivedKeys';
import { makeEntryRoutines } from '../entryRoutines/makeEntryRoutines';
import { findRecord } from '../responses';
import { warnOfArchivedPlace } from '../warnings';

const string = { type: 'string' } as const;
const number = { type: 'number' } as const;

const keysOf = (elementUuid: string) => ({ files: `${elementUuid}_files`, records: `${elementUuid}_filesData` }) as const;

/** Actions on the files in the fields of an entry. */
export default (tools: FamilyTools) => {
  const { resourceHandlers, tavrinFetch, areListElementsCached, isListEntryCached, uploadFile } = tools;
  const { buildUrl } = tavrinFetch;
  const { CURRENT_USER } = resourceHandlers;
  const { findEntry, storeEntry } = makeEntryRoutines(tools);

  const urlOf = ({ listId, uuid }: EntryIdentifiers) =>
    buildUrl('lists/:listAllId/entries/:entryAllId', { listAllId: listId, entryAllId: uuid });

  const change = (data: StateTree, identifiers: EntryIdentifiers, make: (entry: Entry) => Record<string, unknown>): StateTree => {
    const entry = findEntry(data, identifiers.listId, identifiers.uuid);
    if (!entry) throw new Error(`The entry ${identifiers.uuid} is not cached.`);
    return storeEntry(data, identifiers, withValues(entry, { ...make(entry), updated_at: new Date().toISOString() }));
  };

  const nameOfFile = (data: StateTree, { listId, uuid }: EntryIdentifiers, elementUuid: string, fileId: number): string => {
    const records = findEntry(data, listId, uuid)?.[keysOf(elementUuid).records] ?? [];
    return records.find(({ id }) => id === fileId)?.fileName ?? '';
  };

  /** Returns the value of the field, including files that are being uploaded. */
  function withFiles(data: StateTree, { listId, uuid }: EntryIdentifiers, elementUuid: string, added: FileRecord[]) {
    const entry = findEntry(data, listId, uuid);
    const element = resourceHandlers.LIST_ELEMENT.get(data, { listId, uuid: elementUuid });
    if (!entry || !element) throw new Error(`The field ${elementUuid} of the entry ${uuid} is not cached.`);
    const { files, records } = keysOf(elementUuid);
    return toValues({
      [files]: union(
        entry[files],
        added.map(({ id }) => id),
      ),
      [records]: unionBy(entry[records], added, 'id'),
    });
  }

  return {
    ADD_FILES_TO_LIST_ENTRY: action({
      resource: 'LIST_ENTRY',
      publishType: 'CHANGED',
      payloadValidation: { files: typed<FileRecord[]>('array'), elementUuid: string },
      isOptimisticUpdatePossible: (data, identifiers) => isListEntryCached(data, identifiers) && areListElementsCached(data, identifiers),
      optimistic: (data, identifiers, { files, elementUuid }) =>
        change(data, identifiers, () => withFiles(data, identifiers, elementUuid, files)),
      async save(data, identifiers, { files, elementUuid }) {
        const key = keysOf(elementUuid).files;
        const present = withFiles(data, identifiers, elementUuid, files)[key];
        const former = difference(
          present,
          files.map(({ id }) => id),
        );
        return tavrinFetch.put(urlOf(identifiers), { [key]: present }, { formerValues: { [key]: former } });
      },
      getErrorMessage(data, { listId, uuid }) {
        const entry = findEntry(data, listId, uuid);
        if (!entry) return null;
        const displayString = shorten(entry.displayString, 100);
        return { translateId: 'STORE.ERROR_MESSAGES.UPDATE_ENTRY_FAILED', translateValues: { displayString } };
      },
    }),

    UPDATE_LIST_ENTRY_FILE: action({
      resource: 'LIST_ENTRY',
      publishType: 'CHANGED',
      payloadValidation: { elementUuid: string, fileId: number, updateParams: typed<Partial<FileRecord>>('object') },
      isOptimisticUpdatePossible: isListEntryCached,
      optimistic: (data, identifiers, { elementUuid, fileId, updateParams }) =>
        change(data, identifiers, (entry) => {
          const { records } = keysOf(elementUuid);
          const held = entry[records];
          if (!held) return {};
          return { [records]: held.map((record) => (record.id === fileId ? { ...record, ...updateParams } : record)) };
        }),
      async save(_data, identifiers, { elementUuid, fileId, updateParams }) {
        const url = buildUrl('lists/:listAllId/elements/:elementAllId/files/:fileAllId', {
          listAllId: identifiers.listId,
          elementAllId: elementUuid,
          fileAllId: fileId,
        });
        await tavrinFetch.post(url, { updateParams });
        return tavrinFetch.get(urlOf(identifiers));
      },
      getErrorMessage: (data, identifiers, { elementUuid, fileId }) => ({
        translateId: 'CONTROLS.FILES.RENAMING_FILE_FAILED',
        translateValues: { fileName: nameOfFile(data, identifiers, elementUuid, fileId) },
      }),
    }),

    UPLOAD_FILE_FOR_LIST_ENTRY: action({
      resource: 'LIST_ENTRY',
      publishType: 'CHANGED',
      payloadValidation: { uuid: string, file: typed<File>('object'), elementUUID: string },
      async save(_data, identifiers, payload) {
        const url = buildUrl('lists/:listAllId/elements/:elementAllId/entries/:entryAllId/files', {
          listAllId: identifiers.listId,
          elementAllId: payload.elementUUID,
          entryAllId: identifiers.uuid,
        });
        const response = await uploadFile<{ uuid: Uuid } | null>(url, payload);
        // if an earlier attempt has stored the file, the response contains its record
        return response?.uuid === identifiers.uuid ? response : tavrinFetch.get(urlOf(identifiers));
      },
      getWarning: (data, identifiers, { file }, response) =>
        warnOfArchivedPlace(CURRENT_USER.get(data, {})?.id, findRecord(response, identifiers), file.name),
      getErrorMessage: getErrorMessageForFileUpload,
    }),

    DEPRECATE_LIST_ENTRY_FILE: action({
      resource: 'LIST_ENTRY',
      publishType: 'CHANGED',
      payloadValidation: { elementUuid: string, fileId: number },
      isOptimisticUpdatePossible: isListEntryCached,
      optimistic: (data, identifiers, { elementUuid, fileId }) =>
        change(data, identifiers, (entry) => {
          const { files, records } = keysOf(elementUuid);
          return {
            [files]: without(entry[files] ?? [], fileId),
            [records]: (entry[records] ?? []).filter((record) => record.id !== fileId),
          };
        }),
      async save(_data, identifiers, { elementUuid, fileId }) {
        const url = buildUrl('lists/:listAllId/listentries/:entryAllId/elements/:elementAllId/files/:fileAllId', {
          listAllId: identifiers.listId,
          entryAllId: identifiers.uuid,
          elementAllId: elementUuid,
          fileAllId: fileId,
        });
        await tavrinFetch.delete(url);
        return tavrinFetch.get(urlOf(identifiers));
      },
      /** Names all files, so that this one returns to its place. */
      getUndoAction(data, identifiers, { elementUuid, fileId }) {
        const { files } = keysOf(elementUuid);
        const former = findEntry(data, identifiers.listId, identifiers.uuid)?.[files];
        if (!former?.includes(fileId)) return null;
        const formerValues = { [files]: without(former, fileId) };
        return { action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [files]: former }, formerValues };
      },
      getErrorMessage: (data, identifiers, { elementUuid, fileId }) => ({
        translateId: 'STORE.ERROR_MESSAGES.DEPRECATE_LIST_ENTRY_FILE_FAILED',
        translateValues: { file: nameOfFile(data, identifiers, elementUuid, fileId) },
      }),
    }),
  } satisfies ActionDefinitions;
};
