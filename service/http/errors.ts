import { type ErrorCodeKey, type ErrorCodeRecord, TavrinErrorCodes } from '../../src/shared/errorCodes';
import type { ApiError } from '../../src/shared/records';

/** A failure that the caller is told. Anything else that is thrown is unforeseen: it goes to the log, and the caller gets "Unknown Error". */
export class Failure extends Error {
  constructor(
    readonly record: ErrorCodeRecord,
    message?: string,
  ) {
    super(message ?? record.description);
  }
}

/** `throw failure('NOT_FOUND')`; the message says what exactly is wrong, for whoever builds a client. */
export const failure = (key: ErrorCodeKey, message?: string) => new Failure(TavrinErrorCodes[key], message);

/** A failure whose description, which clients show to the user, says what exactly is wrong. */
export const describedFailure = (key: ErrorCodeKey, description: string) => new Failure({ ...TavrinErrorCodes[key], description });

/** Answers the record, or fails as if it were not there. */
export function found<Value>(value: Value | null | undefined): Value {
  if (value == null) throw failure('NOT_FOUND');
  return value;
}

const records = new Set<unknown>(Object.values(TavrinErrorCodes));

/** The failure that the caller is told, or null for what nobody foresaw. Code shared with the client throws the bare record, or an error that it has caused. */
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
