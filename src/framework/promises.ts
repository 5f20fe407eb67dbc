import { inject } from './injectables';
import { configBlock } from './runBlocks';

type Collection<Value> = readonly Value[] | Readonly<Record<string, Value>> | null | undefined;
type Key = any;

/** Collection operations on $q promises: their results land in the digest. */
interface PromiseUtilities {
  /** Runs all calls in parallel. The results have the order of the collection. */
  map<Value, Result>(
    collection: Collection<Value>,
    call: (value: Value, key: Key, collection: any) => Result | PromiseLike<Result>,
  ): angular.IPromise<Result[]>;
  /** Runs the calls one after another. Each receives the result of the previous one. */
  reduce<Value, Result>(
    collection: Collection<Value>,
    call: (accumulator: Result, value: Value, key: Key, collection: any) => Result | PromiseLike<Result>,
    initial: Result | PromiseLike<Result>,
  ): angular.IPromise<Result>;
  /** Like `map`, one call after the other. */
  mapSeries<Value, Result>(
    collection: Collection<Value>,
    call: (value: Value, key: Key, collection: any) => Result | PromiseLike<Result>,
  ): angular.IPromise<Result[]>;
  /** A record or list of promises becomes one of their values. */
  props<Shape extends object>(shape: Shape): angular.IPromise<{ [Name in keyof Shape]: Awaited<Shape[Name]> }>;
  mapValues<Value, Result>(
    record: Readonly<Record<string, Value>>,
    call: (value: Value, key: string, record: any) => Result | PromiseLike<Result>,
  ): angular.IPromise<Record<string, Result>>;
  /** Wraps a function so that errors it throws become rejections. */
  method<Values extends unknown[], Result>(
    call: (...values: Values) => Result | PromiseLike<Result>,
  ): (...values: Values) => angular.IPromise<Result>;
  /** Stops waiting after that time; the work itself goes on. */
  timeout<Result>(promise: PromiseLike<Result>, milliseconds: number): angular.IPromise<Result>;
}

export interface QService extends angular.IQService {
  tavrin: PromiseUtilities;
}

const entriesOf = <Value>(collection: Collection<Value>): [Key, Value][] =>
  Array.isArray(collection) ? collection.map((value, index) => [index, value]) : Object.entries(collection ?? {});

function makePromiseUtilities($q: angular.IQService): PromiseUtilities {
  const utilities: PromiseUtilities = {
    map: (collection, call) => $q.all(entriesOf(collection).map(([key, value]) => call(value, key, collection)) as any[]),

    reduce: (collection, call, initial) =>
      entriesOf(collection).reduce(
        (previous, [key, value]) => previous.then((accumulator) => call(accumulator, value, key, collection)),
        $q.resolve(initial) as angular.IPromise<any>,
      ),

    mapSeries: (collection, call) =>
      utilities.reduce(
        collection,
        (results: any[], value, key, all) => $q.resolve(call(value, key, all)).then((result) => [...results, result]),
        [] as any[],
      ),

    props: (shape) => $q.all(shape as any) as any,

    mapValues: (record, call) =>
      $q.all(Object.fromEntries(Object.entries(record).map(([key, value]) => [key, call(value, key, record)])) as any) as any,

    method:
      (call) =>
      (...values) =>
        $q.resolve().then(() => call(...values)),

    timeout: (promise, milliseconds) =>
      $q((resolve, reject) => {
        const timer = setTimeout(() => reject(new Error(`Promise timed out after ${milliseconds}ms.`)), milliseconds);
        promise.then(
          (value) => {
            clearTimeout(timer);
            resolve(value);
          },
          (error) => {
            clearTimeout(timer);
            reject(error);
          },
        );
      }),
  };
  return utilities;
}

const isNative = (callback: unknown) =>
  typeof callback === 'function' &&
  !Object.hasOwn(callback, 'prototype') &&
  Function.prototype.toString.call(callback).includes('[native code]');

/**
 * Page code uses `async` and `await`. A native continuation runs after the digest that settled its promise, so whenever the
 * engine itself waits for a $q promise, one more coalesced digest follows.
 */
function digestAfterAwait($q: angular.IQService, $rootScope: angular.IRootScopeService) {
  const prototype = Object.getPrototypeOf($q.resolve());
  const { then } = prototype;
  const followed = (callback: (value: unknown) => unknown) => (value: unknown) => {
    $rootScope.$applyAsync();
    return callback(value);
  };
  prototype.then = function (onFulfilled: any, onRejected: any, onProgress: any) {
    return isNative(onFulfilled) && isNative(onRejected)
      ? then.call(this, followed(onFulfilled), followed(onRejected), onProgress)
      : then.call(this, onFulfilled, onRejected, onProgress);
  };
}

configBlock(
  'kelbro.utils',
  'promiseUtilities',
  inject(['$provide'], ($provide) => {
    $provide.decorator(
      '$q',
      inject(['$delegate' as '$q', '$rootScope'], ($delegate, $rootScope) => {
        digestAfterAwait($delegate, $rootScope);
        $delegate.tavrin = makePromiseUtilities($delegate);
        return $delegate;
      }) as any,
    );
  }),
);
