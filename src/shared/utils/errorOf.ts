import type { ApiError } from '../records';

type Failure = Partial<ApiError> | null | undefined;

/** Unwraps the server's error from the failure of an HTTP client; returns any other failure as it is. */
export const errorOf = (failure: unknown): Failure =>
  (failure as { data?: { error?: Failure } } | null | undefined)?.data?.error ?? (failure as Failure);
