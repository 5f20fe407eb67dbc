import { TavrinErrorCodes } from '../../shared/errorCodes';

const refusals = new Set(Object.values(TavrinErrorCodes).flatMap(({ code, statusCode }) => (statusCode === 401 ? [code] : [])));

/** The service does not know the token, or knows it no more. Never true for a lost connection or a service in trouble. */
export const isRefusal = (error: any): boolean => error?.statusCode === 401 || refusals.has(error?.code);
