import { type ErrorCodeRecord, TavrinErrorCodes } from '../../shared/errorCodes';

const refusals = new Set(Object.values(TavrinErrorCodes).flatMap(({ code, statusCode }) => (statusCode === 401 ? [code] : [])));

/** Whether the server rejected the access token as unknown or expired. Never true for connection or server errors. */
export function isRefusal(error: unknown): boolean {
  const { code = '', statusCode } = (error ?? {}) as Partial<ErrorCodeRecord>;
  return statusCode === 401 || refusals.has(code);
}
