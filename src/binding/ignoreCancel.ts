/** Whether a rejection only means that a dialog was closed. A close reason is a string or undefined, while an error is always an object. */
export const isCancel = (reason: unknown): reason is string | undefined => reason === undefined || typeof reason === 'string';

/** Resolves with undefined if the user cancels a dialog. Rejects for all other errors. */
export function ignoreCancel<Result>(promise: angular.IPromise<Result>): angular.IPromise<Result | undefined>;
export function ignoreCancel<Result>(promise: PromiseLike<Result>): Promise<Result | undefined>;
export function ignoreCancel(promise: PromiseLike<unknown>): unknown {
  return promise.then(undefined, (reason) => {
    if (!isCancel(reason)) throw reason;
  });
}
