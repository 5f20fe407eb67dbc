import { inject } from './injectables';
import { configBlock } from './runBlocks';

type Collection<Value> = readonly Value[] | Readonly<Record<string, Value>> | null | undefined;
type Key = string | number;

type Call<Value, Result> = (value: Value, key: Key, collection: Collection<Value>) => Result | PromiseLike<Result>;

/** Functions for collections of promises. Their results are delivered in a digest. */
interface PromiseUtilities {
  /** Runs all calls in parallel. The results have the order of the collection. */
  map<Value, Result>(collection: Collection<Value>, call: Call<Value, Result>): angular.IPromise<Result[]>;
  /** Runs the calls one after the other. Each receives the result of the previous one. */
  reduce<Value, Result>(
    collection: Collection<Value>,
    call: (accumulator: Result, value: Value, key: Key, collection: Collection<Value>) => Result | PromiseLike<Result>,
    initial: Result | PromiseLike<Result>,
  ): angular.IPromise<Result>;
  /** Like `map`, but runs one call after the other. */
  mapSeries<Value, Result>(collection: Collection<Value>, call: Call<Value, Result>): angular.IPromise<Result[]>;
  /** Resolves with an object or array of the results. */
  props<Shape extends object>(shape: Shape): angular.IPromise<{ [Name in keyof Shape]: Awaited<Shape[Name]> }>;
  mapValues<Value, Result>(
    record: Readonly<Record<string, Value>>,
    call: (value: Value, key: string, record: Readonly<Record<string, Value>>) => Result | PromiseLike<Result>,
  ): angular.IPromise<Record<string, Result>>;
  /** Wraps a function so that errors it throws become rejections. */
  method<Values extends unknown[], Result>(
    call: (...values: Values) => Result | PromiseLike<Result>,
  ): (...values: Values) => angular.IPromise<Result>;
  /** Rejects after the given time. The work itself continues. */
  timeout<Result>(promise: PromiseLike<Result>, milliseconds: number): angular.IPromise<Result>;
}

export interface QService extends angular.IQService {
  tavrin: PromiseUtilities;
}

const entriesOf = <Value>(collection: Collection<Value>): [Key, Value][] =>
  Array.isArray(collection) ? collection.map((value, index) => [index, value]) : Object.entries(collection ?? {});

function makePromiseUtilities($q: angular.IQService): PromiseUtilities {
  /** The type definitions of AngularJS need the type of each single promise. */
  const all = (promises: object) => $q.all(promises as Record<string, unknown>) as angular.IPromise<never>;

  const utilities: PromiseUtilities = {
    map: (collection, call) => all(entriesOf(collection).map(([key, value]) => call(value, key, collection))),

    reduce: (collection, call, initial) =>
      entriesOf(collection).reduce(
        (previous, [key, value]) => previous.then((accumulator) => call(accumulator, value, key, collection)),
        $q.resolve(initial),
      ),

    mapSeries: <Value, Result>(collection: Collection<Value>, call: Call<Value, Result>) =>
      utilities.reduce<Value, Result[]>(
        collection,
        (results, value, key, all) => $q.resolve(call(value, key, all)).then((result) => [...results, result]),
        [],
      ),

    props: (shape) => all(shape),

    mapValues: (record, call) => all(Object.fromEntries(Object.entries(record).map(([key, value]) => [key, call(value, key, record)]))),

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

type Callback = (value: unknown) => unknown;

const isNative = (callback: unknown): callback is Callback =>
  typeof callback === 'function' &&
  !Object.hasOwn(callback, 'prototype') &&
  Function.prototype.toString.call(callback).includes('[native code]');

/**
 * Page code uses `async` and `await`, which continue after the digest that resolved the promise. So whenever the engine waits for a
 * $q promise, another digest follows.
 */
function digestAfterAwait($q: angular.IQService, $rootScope: angular.IRootScopeService) {
  const prototype = Object.getPrototypeOf($q.resolve());
  const { then } = prototype;
  const followed = (callback: Callback) => (value: unknown) => {
    $rootScope.$applyAsync();
    return callback(value);
  };
  prototype.then = function (onFulfilled?: Callback, onRejected?: Callback, onProgress?: Callback) {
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
      }) as Function,
    );
  }),
);
