import { isEqual } from 'lodash-es';
import { host, runOnServer } from '../../src/shared/host';
import type { AppType, Stamp } from '../../src/shared/records';
import type { Holder } from '../access/rights';
import { hasTransactionEnded, hasWritten, withSavepoint } from '../db/database';
import type { Session, StoredUser } from '../db/tables';
import { failure } from './errors';
import type { Push } from './pushes';

/** What a running automation's changes belong to. */
interface AutomationChain {
  /** The automations that have led to the changes, this one included. */
  causes: readonly number[];
  /** The id of the event that triggered the first one. */
  chainId: number;
  /** The newest event from before this run. */
  lastEventId: number;
}

/** The sender of the current request. */
export interface Caller {
  user: StoredUser | null;
  session: Session | null;
  /** The hash of the session token. Only the client knows the token itself. */
  token: string | null;
  /** A bearer token that opens no session, such as an organization's SCIM secret. */
  unknownToken?: string | null;
  holder: Holder;
  /** From HTTP Basic authentication, which only OAuth clients use at the token endpoint. */
  basicCredentials?: [id: string, secret: string];
  /** The sender's own connection, which gets no push messages about the sender's own changes. */
  sparkId: string | null;
  /** The value of the cookie that is set when somebody signs up in this browser. */
  signUpProof?: string;
  /** The value of the cookie of a page that waits for the sign-in of another edition. */
  handoverKey?: string;
  /** The captcha that visitors have to solve for some requests. */
  captcha: { key: string; solution: string };
  appType: AppType;
  language: string;
  /** That of the sender's device, if it names one. */
  timezone?: string;
  /** When the change was made on the device. Offline, that was before it is sent. */
  changedAt?: Stamp;
  ip: string;
  /** The origin under which the caller reaches the server, for links in mails. */
  origin: string;
  /** Another site's page has sent the request, without the user's consent. */
  isFromForeignPage?: boolean;
  /** The system itself makes the changes, and not a user. Automations act with a user's rights. */
  isSystem?: boolean;
  /** No automation reacts to the changes. */
  isUnwatched?: boolean;
  /** The idempotency key of the request, or of the change that has triggered the running automation. */
  step?: string;
  /** The idempotency key of the change that the request undoes or redoes, or the uuid of the activity that describes it. */
  undone?: string;
  /** Set while an automation acts with the user's rights. Activities then name the automation as their author. */
  automation?: { uuid: string; name: string; organizationId: number; chain: AutomationChain };
}

interface CurrentRequest {
  caller: Caller;
  pushes: Push[];
  /** What modules note until the request ends. */
  notes: Map<unknown, unknown>;
  canWaitFor(listId: number): boolean;
}

let current: CurrentRequest | null = null;

function request() {
  if (!current) throw new Error('This needs a request that is being answered.');
  return current;
}

/** Handlers are synchronous, so there is one caller at a time and it need not be passed around. */
export const caller = () => request().caller;

/** Creates a value that each request has its own of. Nothing is left of it when the request ends, also if it fails. */
export const perRequest =
  <Value>(make: () => Value): (() => Value) =>
  () => {
    const { notes } = request();
    if (!notes.has(make)) notes.set(make, make());
    return notes.get(make) as Value;
  };

/** Whether the request can be aborted now, and restarted once the entries of this list have been read. Not possible after a write. */
export const canWaitFor = (listId: number): boolean => Boolean(current?.canWaitFor(listId)) && !hasWritten();

/**
 * Thrown before anything is written, if the request needs a long list that is not in memory. It is rolled back and restarted once the
 * list has been read in slices, between which other requests are handled. Reading it at once would take seconds.
 */
export class ListNotRead extends Error {
  constructor(readonly listId: number) {
    super(`The entries of list ${listId} have to be read first.`);
  }
}

/** For requests that change who is signed in in this browser. */
export function demandOwnPage(): void {
  if (caller().isFromForeignPage) throw failure('FORBIDDEN', 'Signing in from the page of another site is refused.');
}

/** Whether an OAuth client acts for the user. It gets nothing that would outlast the user's consent. */
export const isOAuthClient = () => Boolean(caller().session?.clientId);

/** Sends a push message once the transaction is stored. Messages that only ask clients to reload are sent once per request. */
export function queuePush(push: Push) {
  const { pushes } = request();
  const same =
    // a message without data only asks clients to reload, so once is enough for a request that changes many records
    (push.message.messagetype === 'sync' || push.message.data === null) &&
    !push.mayHear &&
    pushes.find(({ message, to }) => isEqual({ message, to }, { message: push.message, to: push.to }));
  if (same) same.toSender ||= push.toSender;
  else pushes.push(push);
}

/** Runs `work` for the caller and returns its result with the pushes that it caused. */
export function runForCaller<Result>(
  caller: Caller,
  work: () => Result,
  waitsFor: CurrentRequest['canWaitFor'] = () => false,
): { result: Result; pushes: Push[] } {
  const outer = current;
  const outerHost = { ...host };
  current = { caller, pushes: [], notes: new Map(), canWaitFor: waitsFor };
  // use the caller's time zone for dates, even if a client runs in the same process
  runOnServer(caller.user ? undefined : caller.timezone);
  try {
    return { result: work(), pushes: current.pushes };
  } finally {
    current = outer;
    Object.assign(host, outerHost);
  }
}

/**
 * Runs something on which nothing else depends, such as a notification, or one of many things that are due. If it fails, its own changes and
 * pushes are dropped, and all else goes on. The server's log says `what` has failed, such as "Reminder 5".
 */
export function attempt<Result>(what: string, work: () => Result): Result | undefined {
  const { pushes } = request();
  const { length } = pushes;
  try {
    return withSavepoint(work);
  } catch (error) {
    // these end the whole request
    if (error instanceof ListNotRead || hasTransactionEnded()) throw error;
    pushes.length = length;
    console.error(`${what} failed and was left out:`, error);
    return undefined;
  }
}

function withCaller<Result>(changes: Partial<Caller>, work: () => Result): Result {
  const outer = request();
  current = { ...outer, caller: { ...outer.caller, ...changes } };
  try {
    return work();
  } finally {
    current = outer;
  }
}

/** Runs `work` as if another user had sent the request, so that messages to them contain only what they may see. */
export const seenBy = <Result>(user: StoredUser, work: () => Result): Result =>
  withCaller({ user, session: null, token: null, holder: { userId: user.id } }, work);

/** Runs `work` without triggering automations. */
export const unwatched = <Result>(work: () => Result): Result => withCaller({ isUnwatched: true }, work);
