/*
 * Builds the highlighted blocks for the overview pages, reusing the type examples of the reference
 * so that both show the same records. Everything is computed while the module loads, after
 * `build.ts` has made its data. One contact list runs through many of the samples: its fields, the
 * values of a new entry, the entry that results, and the calls that upload a file, attach it or
 * filter the entries.
 */
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { CODES } from '../../shared/records';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { apiDocumentationData, findType } from './build';
import { renderHttp, renderJson } from './html';
import { uploadExample } from './routes';

/**
 * The `!` relies on the name being documented. Renaming or removing such a type makes loading fail
 * here.
 */
const exampleOf = (name: string) => findType(apiDocumentationData, name)!.example as object;

const apiKey = { 'Tavrin-API-Key': 'xxxxxxxx-xxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxx' };
const json = { ...apiKey, 'Content-Type': 'application/json' };
/**
 * Gives two blocks, one after the other: the request line with its headers, then the JSON body.
 */
const request = (call: string, body: object, headers: Record<string, string> = json) => renderHttp(call, headers) + renderJson(body);
/**
 * Passes its own headers in place of the default ones, because the app identifies itself by the
 * client ID and secret in the body and sends no API key.
 */
const tokenRequest = (body: object) =>
  request(
    'POST /api/v1/oauth/token',
    { ...body, client_id: 'CLIENT_ID', client_secret: 'CLIENT_SECRET' },
    { 'Content-Type': 'application/json' },
  );
/**
 * The one text of an error code fills both `message` and `description`.
 */
const errorBody = ({ name, code, statusCode, description }: (typeof TavrinErrorCodes)['UNKNOWN_ERROR' | 'API_LIMIT_EXCEEDED']) =>
  renderJson({ error: { name, code, statusCode, message: description, description } });

const nameField = exampleOf('Element') as { uuid: string };
/**
 * `filterEntries` sorts by this ID, and `values` selects category 101, so that category has to
 * stay in the list.
 */
const groupField = {
  id: 32,
  uuid: 'a63d18f4-92c7-45be-8f10-d4b79e25c68a',
  name: 'Group',
  elementcategory: 6,
  elementData: {
    predefinedCategories: [
      { id: 101, name: 'Lenders' },
      { id: 102, name: 'Press' },
    ],
  },
};
/**
 * The path of the `upload` sample has the ID 33 written out; change both together.
 */
const filesField = { id: 33, uuid: 'f85b02c9-7e31-4a6d-9b58-2c1d6a4e70f3', name: 'Business card', elementcategory: 15 };
const values = { [entryValueKey(nameField, 'text')]: 'Mara Lindqvist', [entryValueKey(groupField, 'categories')]: [101] };
/**
 * The values sit beside the entry's own members and, spread last, win over equal keys of the
 * example. `createdEntry` and `entries` thus show what `createEntry` sends.
 */
const contact = { ...exampleOf('Entry'), ...values };

/** Highlighted code blocks for the overview pages. */
export const codeSamples = {
  currentUser: renderHttp('GET /api/v1/auth/currentuser', apiKey),
  bearer: renderHttp('GET /api/v1/users/me', { Authorization: 'Bearer ACCESS_TOKEN' }),
  authorize: renderHttp('GET /api/v1/oauth/authorize?client_id=CLIENT_ID&redirect_uri=REDIRECT_URI&state=STATE'),
  exchangeCode: tokenRequest({ grant_type: 'authorization_code', code: 'CODE', redirect_uri: 'REDIRECT_URI' }),
  tokens: renderJson({ access_token: 'ACCESS_TOKEN', token_type: 'Bearer', expires_in: 3600, refresh_token: 'REFRESH_TOKEN' }),
  refresh: tokenRequest({ grant_type: 'refresh_token', refresh_token: 'REFRESH_TOKEN' }),
  error: errorBody(TavrinErrorCodes.UNKNOWN_ERROR),
  limitError: errorBody(TavrinErrorCodes.API_LIMIT_EXCEEDED),
  workspaces:
    renderHttp('GET /api/v1/users/me/workspacesWithLists', apiKey) +
    renderJson([{ ...exampleOf('Workspace'), lists: [exampleOf('List')] }]),
  elements: renderHttp('GET /api/v1/lists/5/elements', apiKey) + renderJson([nameField, groupField, filesField]),
  createEntry: request('POST /api/v1/lists/5/entries', values),
  createdEntry: renderJson(contact),
  attachFile: request('PUT /api/v1/lists/5/entries/230', { [entryValueKey(filesField, 'files')]: [96] }),
  upload:
    renderHttp('POST /api/v1/lists/5/elements/33/files', { ...apiKey, 'Content-Type': uploadExample.contentType }, uploadExample.text) +
    renderJson([exampleOf('File')]),
  entries: renderJson({ listEntries: [contact], countData: { total: 12, filteredTotal: 1 } }),
  filterEntries: request('POST /api/v1/lists/Hk3pZq9Xw/entries/filter/list', {
    filter: {
      AND: {
        TERMS: [
          {
            elementId: 26,
            dateType: CODES.dateTimeFilterModi.CUSTOM,
            dateFrom: '2026-03-01T00:00:00.000Z',
          },
        ],
      },
    },
    sort: { elementId: groupField.id },
  }),
};
