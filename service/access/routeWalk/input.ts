import { type Caller, runForCaller } from '../../http/caller';
import { toFailure } from '../../http/errors';
import type { Check } from '../../http/parameters';

/** Builds input that passes a route's checks, so that the request gets as far as the handler's own checks of rights. */

type Attempt = (value: unknown) => string | null;

const plainValues = () => ['text', 1, false, crypto.randomUUID(), '2030-01-01T00:00:00.000Z', 'https://example.com/', 'UTC'];

function errorOf(check: Check<unknown>, value: unknown): string | null {
  try {
    runForCaller({ appType: 'fendra', holder: {} } as Caller, () => check(value, 'value'));
    return null;
  } catch (error) {
    return toFailure(error)?.message ?? String(error);
  }
}

/** Checks read an object's keys in order and stop at the first bad one, so the last key read is the one at fault. */
function findFault(attempt: Attempt, value: object): { key: string; error: string } | null {
  let key = '';
  const error = attempt(
    new Proxy(value, {
      getOwnPropertyDescriptor(target, name) {
        key = String(name);
        return Reflect.getOwnPropertyDescriptor(target, name);
      },
    }),
  );
  return error === null ? null : { key, error };
}

function satisfy(attempt: Attempt, known: Record<string, unknown>, preferred: unknown[]): unknown {
  const choice = /must be one of ([^,]+?)(?:,|\.$)/.exec(attempt('text') ?? '')?.[1];
  const simple = [...preferred, ...(choice ? [choice] : []), ...plainValues()].find((value) => attempt(value) === null);
  if (simple !== undefined) return simple;

  const value: Record<string, unknown> = {};
  for (let fault = findFault(attempt, value); fault; fault = findFault(attempt, value)) {
    const { key, error } = fault;
    if (!key || key in value) throw new Error(error);
    const attemptMember: Attempt = (member) => {
      const next = findFault(attempt, { ...value, [key]: member });
      return next?.key === key ? next.error : null;
    };
    value[key] = satisfy(attemptMember, known, key in known ? [known[key]] : []);
  }
  return value;
}

/** `known` holds values by key; of those that are optional, the ones that pass are sent too. Throws when nothing passes. */
export function makeInput(check: Check<unknown>, optionalKeys: readonly string[], known: Record<string, unknown>): unknown {
  const attempt: Attempt = (value) => errorOf(check, value);
  let input = satisfy(attempt, known, [{}]);
  for (const key of optionalKeys.filter((name) => name in known)) {
    const extended = { ...(input as object), [key]: known[key] };
    if (attempt(extended) === null) input = extended;
  }
  return input;
}
