import type { Unsubscribe } from '../../binding/contracts';
import type { ActionPayload } from '../../sdk/contracts';
import type { User } from '../../shared/records';
import type { ActionName } from '../../shared/sdkConstants';
import type { ActionParams } from './sdkClient';

/** Makes the argument optional if none of its members is required. */
export type Argument<Value> = [Value] extends [void] ? [] : {} extends Value ? [Value?] : [Value];

/** Loads data with the data SDK. */
export type Load<Result = unknown, Params = void> = (...params: Argument<Params>) => angular.IPromise<Result>;
/**
 * Subscribes to changes that the data SDK reports. With `catchUp`, the callback is also called with the current record if it has just
 * changed, because this could have been missed between loading it and subscribing. Only single records and whole collections support
 * this.
 */
export type Subscribe<Value = unknown> = (callback: (value: Value) => unknown, options?: { catchUp?: boolean }) => Unsubscribe;
/** Creates the description of a change for `dispatch`. */
export type BuildAction<Payload> = (...payload: Argument<Payload>) => ActionParams;
/** The builder of an action. `Filled` contains the keys that the resource model adds to the payload itself. */
export type Builds<Name extends ActionName, Filled extends string = never> = BuildAction<
  [Filled] extends [never] ? ActionPayload<Name> : Omit<ActionPayload<Name>, Filled> & Partial<ActionPayload<Name>>
>;

export interface ById {
  id: number;
}
export interface InList {
  listId: number;
}
export interface InListByUuid extends InList {
  uuid: string;
}

/** Sends messages to the other clients that show the same resource. */
export interface Broadcasts {
  broadcast(message: unknown): angular.IPromise<unknown>;
  onBroadcastMessage: Subscribe;
}

/** Changes in a collection. Arrays without changes may be missing. */
export interface Changes<Item> {
  added?: Item[] | null;
  changed?: Item[] | null;
  /** Items that were removed from this collection because they were archived or moved. */
  removed?: Item[] | null;
  user?: User | null;
}
