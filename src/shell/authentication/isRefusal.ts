import { TavrinErrorCodes } from '../../shared/errorCodes';

const refusals = new Set(Object.values(TavrinErrorCodes).flatMap(({ code, statusCode }) => (statusCode === 401 ? [code] : [])));

/** Whether the server rejected the access token as unknown or expired. Never true for connection or server errors. */
export const isRefusal = (error: any): boolean => error?.statusCode === 401 || refusals.has(error?.code);
