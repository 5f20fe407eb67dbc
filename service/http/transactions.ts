import { isEmpty, pick, uniq } from 'lodash-es';
import {
  ACTIONS,
  type EntryChange,
  type TextsOfBoth,
  type TransactionMember,
  type TransactionResponse,
  type Uuid,
} from '../../src/shared/records';
import { grantOf } from '../access/rights';
import { toCurrentUser } from '../auth/people';
import { lists, users } from '../db/tables';
import { madePerList, touchedPerList } from '../entries/responses';
import { runStep } from '../events';
import { caller } from './caller';
import { failure } from './errors';
import { type Router, runRoute } from './route';

/**
 * `ACTIONS` says for each action which route does its work and what that route is sent:
 *
 *     PUT lists/:listId/entries/:uuid?include=entries <- payload
 *
 * `:x` is taken from the identifiers and `$x` from the payload. What stands after the arrow is read by `bodyOf`.
 */
interface Recipe {
  method: string;
  path: string;
  query: string;
  body: string;
}

const recipes = new Map(
  Object.entries(ACTIONS).map(([name, text]): [string, Recipe] => {
    const [, method, path, query = '', body = ''] = /^(\w+) ([^\s?]+)(?:\?(\S+))?(?: <- (.+))?$/.exec(text)!;
    return [name, { method, path, query, body }];
  }),
);

type Member = Pick<TransactionMember, 'identifiers' | 'payload'>;

const at = (value: unknown, path: string): unknown =>
  path
    .split('.')
    .reduce<unknown>(
      (inner, key) =>
        inner !== null && typeof inner === 'object' && Object.hasOwn(inner, key) ? (inner as Record<string, unknown>)[key] : undefined,
      value,
    );

/** Splits at commas outside of brackets. */
function split(text: string) {
  const parts = [''];
  let depth = 0;
  for (const character of text) {
    depth += '[{'.includes(character) ? 1 : ']}'.includes(character) ? -1 : 0;
    if (character === ',' && depth === 0) parts.push('');
    else parts[parts.length - 1] += character;
  }
  return parts.map((part) => part.trim()).filter(Boolean);
}

/**
 * | after the arrow | body |
 * |---|---|
 * | `payload.entry`, `$toSortUuid` | that part of the payload |
 * | `payload, uuid of identifiers` | the payload with these identifiers |
 * | `{ roleId, checklists: payload }` | a record; a name alone is the member of that name |
 * | `[payload]` | a list of one |
 */
export function bodyOf(text: string, member: Member): unknown {
  const { identifiers, payload } = member;
  const inner = text.slice(1, -1).trim();
  if (text === '') return undefined;
  if (text === 'true' || text === 'false') return text === 'true';
  if (text.startsWith('[')) return [bodyOf(inner, member)];
  if (text.startsWith('{')) {
    const members = split(inner).map((part) => {
      const [, name, value] = /^(\w+)(?:: (.+))?$/.exec(part)!;
      return [name, value ? bodyOf(value, member) : (at(payload, name) ?? at(identifiers, name))];
    });
    return Object.fromEntries(members);
  }
  const [, rest, names] = /^(?:(.+), )?([\w ]+) of identifiers$/.exec(text) ?? [];
  if (names) {
    const added = names.split(' and ').map((name) => [name, at(identifiers, name)]);
    return { ...(rest ? (bodyOf(rest, member) as object) : {}), ...Object.fromEntries(added) };
  }
  return text === 'payload' ? payload : at(payload, text.replace(/^(\$|payload\.)/, ''));
}

function fill(text: string, { identifiers, payload }: Member) {
  return text.replace(/([:$])([\w.]+)/g, (_, sign: string, name: string) => {
    const value = sign === ':' ? at(identifiers, name) : at(payload, name);
    if (typeof value !== 'string' && typeof value !== 'number') throw failure('MISSING_PARAMETERS', `"${name}" is missing.`);
    return encodeURIComponent(value);
  });
}

/** Sends null explicitly in a URL, where it means something else than a missing value. */
const textOf = (value: unknown) => (value === null ? 'null' : value);

/** Leaves out parameters that the payload does not contain. */
const queryOf = (text: string, { payload }: Member) =>
  Object.fromEntries(
    split(text.replaceAll('&', ','))
      .map((pair) => pair.split('='))
      .map(([key, value]) => [key, value.startsWith('$') ? textOf(at(payload, value.slice(1))) : value]),
  );

/** The only body that depends on stored data: new files are added to those that the entry already has. */
function addedFiles({ identifiers, payload }: Member, findRoute: Router) {
  const entry = runRoute(findRoute('GET', `/api/v1/${fill('lists/:listId/entries/:uuid', { identifiers })}`)!, {}, findRoute);
  const key = `${at(payload, 'elementUuid')}_files`;
  const added = (at(payload, 'files') ?? []) as { id: number }[];
  return { [key]: [...((at(entry, key) ?? []) as number[]), ...added.map(({ id }) => id)] };
}

const MAXIMAL_ANSWERS = 100;

/** Visitors may only submit a form with its subforms. The form checks the captcha, which covers all of them. */
function admitVisitor(members: readonly TransactionMember[]) {
  if (members.length > MAXIMAL_ANSWERS) throw failure('API_VALIDATION_FAILED', `A form makes ${MAXIMAL_ANSWERS} entries at most.`);
  const names = members.map(({ action }) => action);
  const isForm =
    names.includes('SUBMIT_LIST_ENTRY_FORM') && names.every((name) => name === 'SUBMIT_LIST_ENTRY_FORM' || name === 'CREATE_LIST_ENTRY');
  if (!isForm) throw failure('UNAUTHENTICATED');
}

/** Runs the members in order through their routes. If one fails, none takes effect. */
export function runTransaction(
  members: readonly TransactionMember[],
  findRoute: Router,
  { madeOnly = false }: { madeOnly?: boolean } = {},
): TransactionResponse {
  const { user, session } = caller();
  if (!user && !session) admitVisitor(members);
  const textsOfBoth: TextsOfBoth = {};
  const withheldUuids: Uuid[] = [];
  for (const member of members) {
    const recipe = recipes.get(member.action);
    if (!recipe) throw failure('API_VALIDATION_FAILED', `There is no action "${member.action}".`);
    const match = findRoute(recipe.method, `/api/v1/${fill(recipe.path, member)}`);
    if (!match) throw failure('NOT_FOUND', `The action "${member.action}" is not offered.`);
    const body = member.action === 'ADD_FILES_TO_LIST_ENTRY' ? addedFiles(member, findRoute) : bodyOf(recipe.body, member);
    const given = { query: queryOf(recipe.query, member), body, ...pick(member, 'formerValues', 'unchangedSince', 'listUuid') };
    const run = () => runRoute(match, given, findRoute) as Partial<EntryChange> | undefined;
    // these members are changes of their own, which are undone separately
    const result = madeOnly ? runStep(member.uuid, undefined, run) : run();
    withheldUuids.push(...(result?.withheldUuids ?? []));
    for (const [uuid, { before, saved }] of Object.entries(result?.textsOfBoth ?? {})) {
      const earlier = textsOfBoth[uuid];
      textsOfBoth[uuid] = { before: { ...before, ...earlier?.before }, saved: { ...earlier?.saved, ...saved } };
    }
  }
  return {
    entriesPerList: madeOnly ? madePerList(members.map(({ identifiers }) => String(identifiers.uuid))) : touchedPerList(),
    ...(!isEmpty(textsOfBoth) && { textsOfBoth }),
    ...(withheldUuids.length > 0 && { withheldUuids: uniq(withheldUuids) }),
    lists: lists.touched().filter(({ id }) => grantOf(caller().holder, 'list', id)),
    ...(user && users.touched().some(({ id }) => id === user.id) ? { currentUser: toCurrentUser(user.id) } : {}),
  };
}
