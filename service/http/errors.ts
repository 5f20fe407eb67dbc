import { type ErrorCodeKey, type ErrorCodeRecord, TavrinErrorCodes } from '../../src/shared/errorCodes';
import type { ApiError } from '../../src/shared/records';

/** An error that is reported to the caller. Any other exception is unexpected: it is logged, and the caller gets "Unknown Error". */
export class Failure extends Error {
  constructor(
    readonly record: ErrorCodeRecord,
    message?: string,
  ) {
    super(message ?? record.description);
  }
}

/** `throw failure('NOT_FOUND')`. The message tells client developers what exactly is wrong. */
export const failure = (key: ErrorCodeKey, message?: string) => new Failure(TavrinErrorCodes[key], message);

/** An error whose description, which clients show to the user, says what exactly is wrong. */
export const describedFailure = (key: ErrorCodeKey, description: string) => new Failure({ ...TavrinErrorCodes[key], description });

/** Returns the record, or throws NOT_FOUND. */
export function found<Value>(value: Value | null | undefined): Value {
  if (value == null) throw failure('NOT_FOUND');
  return value;
}

const records = new Set<unknown>(Object.values(TavrinErrorCodes));

/** Returns the error to report to the caller, or null if it is unexpected. Shared code throws the bare record, or an error caused by it. */
export function toFailure(error: unknown): Failure | null {
  if (error instanceof Failure) return error;
  if (error instanceof Error && records.has(error.cause)) return new Failure(error.cause as ErrorCodeRecord, error.message);
  return records.has(error) ? new Failure(error as ErrorCodeRecord) : null;
}

export function errorBody(error: unknown): { error: ApiError } {
  const { record, message } = toFailure(error) ?? failure('UNKNOWN_ERROR');
  const { code, statusCode, name, description } = record;
  return { error: { code, statusCode, name, message, description } };
}
