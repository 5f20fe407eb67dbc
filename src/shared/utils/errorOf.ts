import type { ApiError } from '../records';

type Failure = Partial<ApiError> | null | undefined;

/** Returns the server's error from the error of an HTTP client. Returns all other errors unchanged. */
export const errorOf = (failure: unknown): Failure =>
  (failure as { data?: { error?: Failure } } | null | undefined)?.data?.error ?? (failure as Failure);

/**
 * Returns what an error says to the user, in the user's language. Returns undefined for exceptions, whose messages are for developers:
 * `describeError(error) ?? $translate.instant(…)`.
 */
export function describeError(failure: unknown): string | undefined {
  const error = errorOf(failure);
  return error?.description || (typeof error?.code === 'string' && error.message) || undefined;
}

/** Returns the title of the server's error, in the user's language. Returns undefined for exceptions, whose names are for developers. */
export function nameError(failure: unknown): string | undefined {
  const error = errorOf(failure);
  return error?.code ? error.name : undefined;
}

/** Whether the user has closed the pop-up of another service. This cancels an attempt, and is no failure to report. */
export const isPopupClosed = (error: unknown): boolean => (error as { isPopupClosed?: boolean } | undefined)?.isPopupClosed === true;

/** An exception with a text for the user, which `describeError` returns. */
export const describedError = (description: string) => Object.assign(new Error(description), { description });
