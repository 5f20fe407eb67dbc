/*
 * Serves a handful of unrelated endpoints and seeds the first release note. The routes validate
 * their input, then hand the work to a helper: batched actions go to runTransaction, web addresses
 * pass through parseUrl, and the three broadcast routes relay a JSON body without storing it here.
 * Release notes span two places: seed fills the table that the latest-note route reads, while
 * client events about notes go into a table of their own.
 */
import { isEqual } from 'lodash-es';
import { welcomeTextId } from '../../src/shared/constants/texts';
import type { TransactionMember } from '../../src/shared/records';
import { escapeMarkup } from '../../src/shared/utils/html';
import { may } from '../access/rights';
import { linkMetadata } from '../activity/linkMetadata';
import { releaseNotes } from '../activity/releaseNotes';
import { table } from '../db/database';
import { findReachable, visibleOf } from '../entries/responses';
import { caller } from '../http/caller';
import { failure } from '../http/errors';
import { fields, integer, json, listOf, number, oneOf, optional, record, text } from '../http/parameters';
import { broadcast } from '../http/pushes';
import { route } from '../http/route';
import { runTransaction } from '../http/transactions';

/**
 * Only the action and its identifiers are required. This checks the outer shape of a member; the
 * handler below then casts the list to TransactionMember.
 */
const member = fields({
  action: text,
  identifiers: record,
  payload: optional(json),
  formerValues: optional(record),
  unchangedSince: optional(text),
  listUuid: optional(text),
  uuid: optional(text),
});

/**
 * Compared with the host of the parsed address, which includes a port that is not the default one.
 * An entry therefore matches neither a subdomain nor the same name with such a port.
 */
const embeddableHosts = ['video.example.com', 'maps.example.com'];

/**
 * The URL constructor throws a TypeError on bad input, so canParse runs first and turns that case
 * into a validation failure for the client.
 */
function parseUrl(text: string) {
  if (!URL.canParse(text)) throw failure('API_VALIDATION_FAILED', '"url" must be a web address.');
  return new URL(text);
}

const events = table<{ id: number; userId: number; event: unknown }>('releaseNoteEvents', { columns: ['userId'] });

export function seed() {
  // Any existing note ends the seeding, so repeated calls add nothing.
  if (releaseNotes.value<number>('count(*)', 'true')) return;
  // The watermark is the note's own id, which exists only after the insert. Hence the row starts
  // with null and is updated in a second step.
  const note = releaseNotes.insert({ text: welcomeTextId, textType: 'markdown', watermark: null });
  releaseNotes.update(note.id, { watermark: note.id });
}

export default [
  route('GET /alive', 'public', { query: { nostatus: optional(text) }, handle: () => {} }),

  route('POST /api/v1/actions', 'public', {
    // "made" returns only the new entries that the members name. All other changes are pushed to the sender too.
    query: { include: optional(oneOf('made')) },
    body: { actions: listOf(member) },
    handle: ({ query, body, findRoute }) =>
      runTransaction(body.actions as TransactionMember[], findRoute, { madeOnly: query.include === 'made' }),
  }),

  route('GET /api/v1/links/metadata', 'user', {
    query: { url: text },
    handle: ({ query }) => ({ metadata: linkMetadata(parseUrl(query.url).href) }),
  }),

  route('POST /api/v1/oembed', 'user', {
    body: { url: text },
    handle({ body }) {
      const { href, host } = parseUrl(body.url);
      if (!embeddableHosts.includes(host)) throw failure('NOT_FOUND', 'This page cannot be embedded.');
      // The address lands inside a quoted attribute, where a bare & or quote would change the
      // markup, so it is escaped first.
      return { html: `<iframe src="${escapeMarkup(href)}" width="640" height="360" allowfullscreen></iframe>` };
    },
  }),

  route('GET /api/v1/release-notes/latest', 'user', {
    query: { deviceType: optional(oneOf('desktop', 'tablet', 'mobilePhone')) },
    handle({ user }) {
      // With an empty table note is undefined, isNews is falsy and the answer is null.
      const [note] = releaseNotes.select('true ORDER BY id DESC LIMIT 1');
      // the first run has introduced new users to the present version
      const isNews = note && user.registered_at! < note.created_at && !isEqual(user.settings.releaseNotesWatermark, note.watermark);
      return isNews ? note : null;
    },
  }),

  route('POST /api/v1/release-notes/events', 'user', {
    body: { event: fields({ id: integer, duration: number }) },
    handle({ user, body }) {
      events.insert({ userId: user.id, event: body.event });
    },
  }),

  route('PUT /api/v1/lists/:listId/broadcast', 'list: createListActivities', {
    body: json,
    // The right is handed over as a function that reads caller() when broadcast runs it, not while
    // this handler prepares the message.
    handle: ({ list, body }) =>
      broadcast({ listId: list.id }, 'list', { listId: list.id, data: body }, () =>
        may(caller().holder, 'getListActivities', 'list', list.id),
      ),
  }),

  route('PUT /api/v1/lists/:listId/entries/:entryAllId/broadcast', 'list: createListActivities', {
    body: json,
    handle({ list, grant, params, body }) {
      // Looked up with the sender's grant before anything is sent. The message then names the
      // entry by its uuid, whatever the path contained.
      const entry = findReachable(list, grant, params.entryAllId);
      broadcast(
        { listId: list.id },
        'entry',
        { listId: list.id, listEntryUuid: entry.uuid, data: body },
        () => visibleOf(list.id, [entry]).length > 0,
      );
    },
  }),

  route('PUT /api/v1/workspaces/:workspaceId/broadcast', 'workspace: createWorkspaceActivities', {
    body: json,
    handle: ({ workspace, body }) =>
      broadcast({ workspaceId: workspace.id }, 'workspace', { workspaceId: workspace.id, data: body }, () =>
        may(caller().holder, 'getWorkspaceActivities', 'workspace', workspace.id),
      ),
  }),
];
