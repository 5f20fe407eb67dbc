import texts from '../../localization/en/refusals.json';
import { type ErrorCodeKey, type ErrorCodeRecord, TavrinErrorCodes } from '../../src/shared/errorCodes';
import type { ApiError, DescriptionValues } from '../../src/shared/records';

/** The id of a text that explains to the user why the server refuses something. */
export type Refusal = keyof typeof texts;

/** An error that is reported to the caller. Any other exception is unexpected: it is logged, and the caller gets "Unknown Error". */
export class Failure extends Error {
  constructor(
    readonly record: ErrorCodeRecord,
    message?: string,
    readonly translation?: Pick<ApiError, 'descriptionId' | 'descriptionValues'>,
  ) {
    super(message ?? record.description);
  }
}

/** `throw failure('NOT_FOUND')`. The message tells client developers what exactly is wrong. */
export const failure = (key: ErrorCodeKey, message?: string) => new Failure(TavrinErrorCodes[key], message);

/** An error whose description says what exactly is wrong. Clients show the text with this id in the user's language. */
export function describedFailure(key: ErrorCodeKey, descriptionId: Refusal, descriptionValues?: DescriptionValues): Failure {
  const description = texts[descriptionId].replace(/\{(\w+)\}/g, (_, name) => String(descriptionValues?.[name]));
  return new Failure({ ...TavrinErrorCodes[key], description }, undefined, { descriptionId, descriptionValues });
}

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
  const { record, message, translation } = toFailure(error) ?? failure('UNKNOWN_ERROR');
  const { code, statusCode, name, description } = record;
  return { error: { code, statusCode, name, message, description, ...translation } };
}
