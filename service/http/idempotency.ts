import { hashToken, seal, unseal } from '../auth/secrets';
import { now, removeWith, table } from '../db/database';
import { accountDeleted } from '../events';
import { caller } from './caller';
import { withCurrentRecords } from './currentRecords';
import { failure } from './errors';
import { Reply } from './replies';

/** A request with an `Idempotency-Key` that has taken effect. */
interface HandledRequest {
  id: number;
  /** Not named `userId`, so that these rows are left out of the export of a user's data. */
  senderId: number | null;
  keyHash: string;
  /** Method and path. */
  request: string;
  /** Only for API keys and OAuth clients. Our own clients may add to a change before they send it again. */
  bodyHash?: string;
  /** Encrypted JSON, since some responses contain secrets, such as a new API key. */
  response: string;
  created_at: string;
}

const handledRequests = table<HandledRequest>('handledRequests', { columns: ['senderId', 'keyHash', 'created_at'] });
accountDeleted.listen((userId) => removeWith('senderId', userId));

/** A client that is offline for longer after a lost response sends its change twice. */
const RETENTION = 90 * 24 * 60 * 60 * 1000;

/** Visitors share one set of keys, so keys must not be guessable. */
const keyFormat = /^[\w.:-]{16,200}$/;

function hashOf(key: string): string {
  if (!keyFormat.test(key)) throw failure('BAD_REQUEST', 'An idempotency key has 16 to 200 letters, digits, "-", "_", "." or ":".');
  const { user, session } = caller();
  return hashToken(JSON.stringify([user?.id ?? null, session?.clientId ?? null, key]));
}

function responseOf({ response, created_at }: HandledRequest): unknown {
  return withCurrentRecords(JSON.parse(unseal(response)).result, created_at);
}

/**
 * Runs `handle` once per key. The key is stored in the same database transaction as the change, so a request that failed
 * leaves none, and a repeat gets the first response with its records as they are now.
 */
export function handleOnce(key: string | undefined, request: string, body: unknown, handle: () => unknown): unknown {
  if (key === undefined) return handle();
  const keyHash = hashOf(key);
  const handled = handledRequests.first({ keyHash });
  const bodyHash = caller().holder.isDelegated ? hashToken(JSON.stringify(body ?? null)) : undefined;
  const isOther = handled && (handled.request !== request || (handled.bodyHash ?? bodyHash) !== bodyHash);
  if (isOther) throw failure('BAD_REQUEST', 'This idempotency key was used for another request.');
  if (handled) return responseOf(handled);

  const senderId = caller().user?.id ?? null;
  const result = handle();
  // Downloads and responses that set a cookie are not replayed.
  if (result instanceof Reply) return result;
  handledRequests.insert({ senderId, keyHash, request, bodyHash, response: seal(JSON.stringify({ result })) });
  return result;
}

/** Returns the response that a repeat of the request would get, without the risk of executing it. */
export function lookUpResponse(key: string): unknown {
  const handled = handledRequests.first({ keyHash: hashOf(key) });
  if (!handled) throw failure('NOT_FOUND', 'No request with this idempotency key has taken effect.');
  return responseOf(handled);
}

export function forgetExpiredKeys(): void {
  const limit = new Date(Date.parse(now()) - RETENTION).toISOString();
  for (const { id } of handledRequests.select('"created_at" < ? LIMIT 500', limit)) handledRequests.remove(id);
}
