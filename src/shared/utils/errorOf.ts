import type { ApiError } from '../records';

type Failure = Partial<ApiError> | null | undefined;

/** Returns the server's error from the error of an HTTP client. Returns all other errors unchanged. */
export const errorOf = (failure: unknown): Failure =>
  (failure as { data?: { error?: Failure } } | null | undefined)?.data?.error ?? (failure as Failure);
