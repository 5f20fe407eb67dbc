import { expect, it } from 'vitest';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import { makeElement, makeEntry } from '../../../shared/testing/listFixture';
import { entriesIn, formatEvents, holdLists, uuidOf } from '../entryRoutines/testing';
import { tryAction } from '../testing';

const elementUuid = makeElement('Files').uuid;
const identifiers = { listId: 1, uuid: uuidOf(1) };
const url = `lists/1/entries/${uuidOf(1)}`;
const record = (id: number, fileName = `${id}.txt`) => ({ id, fileName }) as any;
const held = holdLists({
  entries: [makeEntry(1, { Files_files: [5, 7], Files_filesData: [record(5), record(7)], displayString: 'Milk' })],
});
const stored = makeEntry(1, { Files_files: [1] });
const filesOf = (tree: any) => entriesIn(tree, ['Files_files', 'Files_filesData'])[1];

it.each([
  [
    'ADD_FILES_TO_LIST_ENTRY',
    { elementUuid, files: [record(7, 'other'), record(9)] },
    [
      [5, 7, 9],
      [record(5), record(7), record(9)],
    ],
    [`put ${url} {"${elementUuid}_files":[5,7,9]}`],
    { translateId: 'STORE.ERROR_MESSAGES.UPDATE_ENTRY_FAILED', translateValues: { displayString: 'Milk' } },
  ],
  [
    'UPDATE_LIST_ENTRY_FILE',
    { elementUuid, fileId: 7, updateParams: { fileName: 'new' } },
    [
      [5, 7],
      [record(5), record(7, 'new')],
    ],
    [`post lists/1/elements/${elementUuid}/files/7 {"updateParams":{"fileName":"new"}}`, `get ${url}`],
    { translateId: 'CONTROLS.FILES.RENAMING_FILE_FAILED', translateValues: { fileName: 'new' } },
  ],
  [
    'DEPRECATE_LIST_ENTRY_FILE',
    { elementUuid, fileId: 5 },
    [[7], [record(7)]],
    [`delete lists/1/listentries/${uuidOf(1)}/elements/${elementUuid}/files/5`, `get ${url}`],
    { translateId: 'STORE.ERROR_MESSAGES.DEPRECATE_LIST_ENTRY_FILE_FAILED', translateValues: { file: '' } },
  ],
] as const)('%s', async (name, payload, expected, requests, message) => {
  const trial = await tryAction(name, { identifiers, payload, before: held, response: stored });
  expect([trial.failure, filesOf(trial.shown), formatEvents(trial.events)]).toEqual([undefined, expected, ['changed 1']]);
  expect(trial.requests.map(({ method, url: address, body }) => [method, address, JSON.stringify(body)].filter(Boolean).join(' '))).toEqual(
    requests,
  );
  expect([trial.merged.entriesPerList[1][uuidOf(1)], formatEvents(trial.mergeEvents)]).toEqual([stored, ['changed 1']]);
  const files = `${elementUuid}_files`;
  // the former files, merged with what others have added and removed since
  const restored = { action: 'UPDATE_LIST_ENTRY', identifiers, payload: { [files]: [5, 7] }, formerValues: { [files]: [7] } };
  expect(trial.undo).toEqual(name === 'DEPRECATE_LIST_ENTRY_FILE' ? restored : null);
  expect(trial.message).toEqual(message);
});

it('UPLOAD_FILE_FOR_LIST_ENTRY merges the entry, also if an earlier attempt has stored the file, and tells if it was archived or moved', async () => {
  const payload = { uuid: 'f', file: new File(['text'], 'a.txt'), elementUUID: elementUuid };
  const upload = (response: any) => tryAction('UPLOAD_FILE_FOR_LIST_ENTRY', { identifiers, payload, before: held, response });
  const once = await upload(stored);
  expect([once.isPossible, once.requests.length, once.requests[0].url]).toEqual([
    false,
    1,
    `lists/1/elements/${elementUuid}/entries/${uuidOf(1)}/files`,
  ]);
  expect(once.requests[0].body).toEqual({ uuid: 'f', file: expect.any(File) });

  const again = await upload(({ method, url: address }: any) => {
    if (method === 'post') throw TavrinErrorCodes.RESOURCE_ALREADY_EXISTS;
    return address === url ? stored : { id: 3, uuid: 'f' };
  });
  for (const { merged, mergeEvents } of [once, again]) {
    expect([merged.entriesPerList[1][uuidOf(1)], formatEvents(mergeEvents)]).toEqual([stored, ['changed 1']]);
  }

  const archived = { ...stored, deprecated_at: '2024-03-05T08:00:00.000Z', deprecated_by: 2 };
  const moved = { listShortId: 'l', listName: 'Done', entryAllId: 'e' };
  const warningFor = (response: object) => once.handler.getWarning({ currentUser: { id: 1 } } as any, identifiers, payload, response);
  expect([stored, archived, { ...archived, isMoved: true, changedIn: moved }].map(warningFor)).toEqual([
    null,
    expect.objectContaining({ type: 'PLACE_OF_TEXT_WAS_ARCHIVED', text: 'a.txt' }),
    expect.objectContaining({ type: 'TEXT_WAS_SAVED_WHERE_MOVED', moved }),
  ]);
});
