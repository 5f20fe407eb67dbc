import { describe, expect, it } from 'vitest';
import { activityTypes, enrichmentTypes } from '../../../shared/constants/activities';
import type { ActionName } from '../../../shared/sdkConstants';
import { makeElement, makeEntry, makeUuid, oneElementOfEachType } from '../../../shared/testing/listFixture';
import type { StateTree } from '../../types';
import { brief, entriesIn, formatEvents, holdLists, uuidOf } from '../entryRoutines/testing';
import { tryAction } from '../testing';

const { CREATED_IN, TYPE } = activityTypes;
const at = '2024-03-05T12:00:00.000Z';
const [inList, inEntry, inWorkspace] = [
  { listId: 1, uuid: uuidOf(1) },
  { listId: 1, listEntryUuid: uuidOf(5), uuid: uuidOf(1) },
  { workspaceId: 1, uuid: uuidOf(1) },
];

const comment = (values = {}) => ({ uuid: uuidOf(1), message: 'Hi', enrichments: [], created_at: at, ...values }) as any;

/** Creates a comment on the list and one on the workspace, both with the same uuid. */
const holdComments = (values = {}): Partial<StateTree> => ({
  ...holdLists({ entries: [makeEntry(5, { comment_count: 2 })] }),
  activitiesPerList: { 1: { [uuidOf(1)]: comment({ listId: 1, ...values }) } },
  activitiesPerWorkspace: { 1: { [uuidOf(1)]: comment({ workspaceId: 1, ...values }) } },
});
const commentIn = ({ activitiesPerList, activitiesPerWorkspace }: StateTree, identifiers: object): any =>
  'listId' in identifiers ? activitiesPerList[1][uuidOf(1)] : activitiesPerWorkspace[1][uuidOf(1)];

const fileEnrichment = (id: number) => ({
  uuid: `e${id}`,
  type: enrichmentTypes.FILE,
  created_at: at,
  fileUUID: `f${id}`,
  fileBlob: new File(['x'], `${id}.txt`),
});
const link = { uuid: 'l', type: enrichmentTypes.LINK, created_at: at, data: { url: 'http://x.org', metadata: { title: 'X' } } };

describe('new comments', () => {
  const places = [
    ['LIST', inList, 'lists/1/activities', 'lists/1/files?isForComment=true', CREATED_IN.LIST],
    ['LIST_ENTRY', inEntry, `lists/1/entries/${uuidOf(5)}/activities`, 'lists/1/files?isForComment=true', CREATED_IN.LIST_ENTRY],
    ['WORKSPACE', inWorkspace, 'workspaces/1/activities', 'workspaces/1/files', CREATED_IN.WORKSPACE],
  ] as const;

  it.each(places)('CREATE_%s_COMMENT uploads its files one by one', async (kind, identifiers, url, filesUrl, created_in) => {
    const payload = {
      message: 'Hi',
      created_at: at,
      parentUUID: 'p',
      type: 'not this one',
      userId: 8,
      enrichments: [fileEnrichment(1), link, { uuid: 'e3', type: enrichmentTypes.FILE, created_at: at, fileId: 30 }, fileEnrichment(2)],
    };
    const respond = ({ body, url: address }: any) =>
      // a single record or a list of records
      address === filesUrl ? (body.uuid === 'f1' ? [{ id: 10 }] : { id: 20 }) : comment({ id: 3, ...identifiers });
    const trial = await tryAction(`CREATE_${kind}_COMMENT` as ActionName, {
      identifiers,
      payload,
      before: holdLists({ entries: [makeEntry(5, { comment_count: 2 })] }),
      response: respond,
    });

    const shown = commentIn(trial.shown, identifiers);
    expect(shown).toMatchObject({
      uuid: uuidOf(1),
      type: TYPE.COMMENT,
      message: 'Hi',
      parentUUID: 'p',
      userId: 7,
      created_in,
      created_at: at,
      workspaceId: 1,
    });
    expect(entriesIn(trial.shown, ['comment_count'])[5]).toBe(kind === 'LIST_ENTRY' ? 3 : 2);
    expect(trial.events).toHaveLength(kind === 'LIST_ENTRY' ? 2 : 1);

    expect(trial.requests.map((request) => request.url)).toEqual([filesUrl, filesUrl, `users/me/${url}`]);
    const [first, , third, second] = trial.requests[2].body.enrichments;
    expect([first, second, third]).toEqual([
      { uuid: 'e1', type: enrichmentTypes.FILE, created_at: at, fileId: 10 },
      { uuid: 'e2', type: enrichmentTypes.FILE, created_at: at, fileId: 20 },
      { uuid: 'e3', type: enrichmentTypes.FILE, created_at: at, fileId: 30 },
    ]);
    expect(trial.requests[2].body).toMatchObject({
      uuid: uuidOf(1),
      message: 'Hi',
      enrichments: [{}, { data: { url: 'http://x.org' } }, {}, {}],
    });
    // a repeated attempt continues with these payloads
    expect(trial.savedPayloads.map(({ enrichments }) => enrichments.map(({ fileId }: any) => fileId))).toEqual([
      [10, undefined, 30, undefined],
      [10, undefined, 30, 20],
    ]);
    // the user can still keep the files if the comment is refused after their upload
    expect(trial.savedPayloads[1].enrichments.map(({ fileBlob }: any) => fileBlob?.name)).toEqual(['1.txt', undefined, undefined, '2.txt']);
    expect([commentIn(trial.merged, identifiers).id, trial.mergeEvents.length, trial.undo]).toEqual([3, 1, null]);
  });

  it('are reported with the names of their files if they have no text, and their entry was archived meanwhile', async () => {
    const payload = { message: '', created_at: at };
    const before = holdLists({ entries: [makeEntry(5)] });
    const { handler } = await tryAction('CREATE_LIST_ENTRY_COMMENT', { identifiers: inEntry, payload, before, response: comment() });
    const enrichments = [{ type: enrichmentTypes.FILE, file: { fileName: 'recording.webm' } }];
    const response = comment({ enrichments, entry: makeEntry(5, { deprecated_at: at, deprecated_by: 2 }) });
    const warning = handler.getWarning({ currentUser: { id: 7 } } as any, inEntry, payload, response, { deprecated_at: null });
    expect(warning).toMatchObject({ type: 'PLACE_OF_TEXT_WAS_ARCHIVED', text: 'recording.webm' });
  });

  it('fail if an attached file is missing', async () => {
    const create = (enrichments: object[] | undefined, response: any) =>
      tryAction('CREATE_LIST_COMMENT', {
        identifiers: inList,
        payload: { message: 'Hi', created_at: at, enrichments },
        before: holdLists({}),
        response,
      });
    const lost = await create([{ uuid: 'e', type: enrichmentTypes.FILE }], comment());
    expect([lost.error.message, lost.requests]).toEqual(['Invalid file enrichment, either a fileId or fileBlob must be passed.', []]);
    expect(lost.message).toEqual({ translateId: 'STORE.ERROR_MESSAGES.CREATE_LIST_COMMENT_FAILED', translateValues: { message: 'Hi' } });
  });

  it.each([
    ['COPY_LIST_COMMENT_FROM_ACTIVITY', { listId: 1, uuid: uuidOf(2) }, 'lists/1'],
    ['COPY_LIST_ENTRY_COMMENT_FROM_ACTIVITY', { listId: 1, listEntryUuid: uuidOf(5), uuid: uuidOf(2) }, `lists/1/entries/${uuidOf(5)}`],
    ['COPY_WORKSPACE_COMMENT_FROM_ACTIVITY', { workspaceId: 1, uuid: uuidOf(2) }, 'workspaces/1'],
  ] as const)('%s', async (name, identifiers, url) => {
    const trial = await tryAction(name, {
      identifiers,
      payload: { sourceActivityIdentifiers: inWorkspace },
      before: holdComments({ enrichments: [link], reactions: [{}] }),
      response: comment({ id: 4, ...identifiers }),
    });
    expect(trial.response).toMatchObject({
      uuid: uuidOf(2),
      message: 'Hi',
      enrichments: [{ ...link, uuid: expect.stringMatching(/^optimistic-uuid-/) }],
    });
    expect(trial.response.reactions).toBe(undefined);
    expect(trial.requests).toEqual([
      { method: 'post', url: `activities/${uuidOf(1)}/copy/${url}`, body: { uuid: uuidOf(2) }, isSilent: false },
    ]);
    expect(trial.mergeEvents[0].changes?.added).toMatchObject([{ id: 4 }]);
  });
});

describe.each([
  ['LIST', inList, 'lists/1'],
  ['WORKSPACE', inWorkspace, 'workspaces/1'],
] as const)('comments of a %s', (kind, identifiers, place) => {
  const reaction = { uuid: 'r', emoji: '👍', userId: 7 };
  const url = `${place}/activities/${uuidOf(1)}`;
  const reactionsUrl = `activities/${uuidOf(1)}/reactions`;

  it.each([
    [
      `UPDATE_${kind}_COMMENT`,
      { message: 'New' },
      {},
      { message: 'New' },
      { method: 'put', url, body: { message: 'New' }, isSilent: true },
    ],
    [
      `ADD_${kind}_COMMENT_REACTION`,
      { uuid: 'r', emoji: '👍' },
      {},
      { reactions: [reaction] },
      { method: 'post', url: reactionsUrl, body: { uuid: 'r', emoji: '👍' }, isSilent: true },
    ],
    [
      `ADD_${kind}_COMMENT_REACTION`,
      { uuid: 'second', emoji: '👍' },
      { reactions: [reaction] },
      { reactions: [reaction] },
      { method: 'post', url: reactionsUrl, body: { uuid: 'second', emoji: '👍' }, isSilent: true },
    ],
    [
      `DEPRECATE_${kind}_COMMENT_REACTION`,
      { uuid: 'r' },
      { reactions: [{ ...reaction, userId: 8 }, { uuid: 's' }] },
      { reactions: [{ uuid: 's' }] },
      { method: 'delete', url: `${reactionsUrl}/r`, isSilent: true },
    ],
    [
      `DEPRECATE_${kind}_COMMENT`,
      undefined,
      { enrichments: [link] },
      { message: null, enrichments: [], deprecated_at: expect.any(String) },
      { method: 'delete', url, isSilent: false },
    ],
  ])('%s %j', async (name, payload, values, expected, request) => {
    const response = comment({ id: 3, ...identifiers });
    const trial = await tryAction(name as ActionName, { identifiers, payload, before: holdComments(values), response });
    expect([trial.failure, trial.response]).toEqual([undefined, expect.objectContaining(expected)]);
    expect(trial.requests).toEqual([request]);
    expect(commentIn(trial.merged, identifiers)).toEqual(response);
    expect([trial.events, trial.mergeEvents].map(([event]) => [event.changes?.changed].flat().length)).toEqual([1, 1]);
    expect(trial.undo).toEqual(name.startsWith('UPDATE') ? { action: name, identifiers, payload: { message: 'Hi' } } : null);
    expect(trial.message?.translateValues).toEqual({ message: trial.response.message });
  });
});

it('a deleted comment no longer counts in its entry, also if it is deleted again', async () => {
  const countAfter = async (values: object) => {
    const before = holdComments({ listEntryUUID: uuidOf(5), ...values });
    const trial = await tryAction('DEPRECATE_LIST_COMMENT', { identifiers: inList, payload: undefined, before, response: comment() });
    return entriesIn(trial.shown, ['comment_count'])[5];
  };
  expect([await countAfter({}), await countAfter({ deprecated_at: at })]).toEqual([1, 2]);
});

describe('CONVERT_COMMENT_TO_ENTRY', () => {
  const file = { uuid: 'e', type: enrichmentTypes.FILE, fileId: 10, file: { id: 10 } };
  const convert = (values: object, elements = oneElementOfEachType) =>
    tryAction('CONVERT_COMMENT_TO_ENTRY', {
      identifiers: { listId: 2, uuid: uuidOf(9) },
      payload: { activityIdentifiers: inWorkspace },
      before: { ...holdLists({ id: 2, elements }), activitiesPerWorkspace: holdComments(values).activitiesPerWorkspace },
      response: { entry: makeEntry(9, { listId: 2 }), activity: comment({ id: 3, workspaceId: 1, message: '' }) },
    });

  it('moves text, files and users to the entry, which the comment then mentions', async () => {
    const trial = await convert({ message: 'Ask @ada and @nobody', enrichments: [link, file] });
    expect(brief(trial.response)).toMatchObject({
      listId: 2,
      displayString: 'Ask @ada and @nobody',
      Textfield_text: 'Ask @ada and @nobody',
      Files_files: [10],
      Files_filesData: [{ id: 10 }],
      Persons_persons: [7],
      Persons_persons_sort: [{ username: 'ada' }],
    });
    const { message, enrichments } = commentIn(trial.shown, inWorkspace);
    expect([message, enrichments]).toEqual([
      '',
      [link, expect.objectContaining({ listId: 2, listEntryUUID: uuidOf(9), type: 'ListEntry' })],
    ]);
    expect(trial.events.map(({ resource }) => resource)).toEqual(['LIST_ENTRIES', 'ACTIVITIES_PER_WORKSPACE']);
    expect(trial.requests).toEqual([
      {
        method: 'post',
        url: `activities/${uuidOf(1)}/convert/lists/2/entries`,
        body: { entryPrototype: { uuid: uuidOf(9) } },
        isSilent: true,
      },
    ]);
    expect([entriesIn(trial.merged, ['id'], 2), commentIn(trial.merged, inWorkspace).id]).toEqual([{ 9: 9 }, 3]);
    expect(formatEvents(trial.mergeEvents)).toEqual(['added 9', 'ACTIVITIES_PER_WORKSPACE changed 1']);
  });

  it('keeps the files in the comment if the list has no file field, and converts an empty message to an entry without a title', async () => {
    const trial = await convert({ message: '', enrichments: [file] }, [makeElement('Textfield', { uuid: makeUuid(1) })]);
    expect([trial.failure, trial.response.displayString]).toEqual([undefined, undefined]);
    expect(commentIn(trial.shown, inWorkspace).enrichments).toHaveLength(2);
  });
});
