import { logger } from '../logger';

/** Lets subscribers observe changes. */
export interface ChangeCallbacks<Value = void> {
  getSubscriptionCount(): number;
  /** Returns a function that ends the subscription. */
  onChange(callback: (value: Value) => void): () => void;
  /** Calls the subscribers with the value and returns it. */
  triggerChange(value: Value): Value;
}

/** For owners that only need a resource while there are subscribers. */
interface ChangeCallbackOptions {
  onFirstSubscription?: () => void;
  onLastSubscriptionRemoved?: () => void;
}

const ifFunction = (option: unknown) => (typeof option === 'function' ? (option as () => void) : undefined);

export function ChangeCallbackMixin<Value = void>(options?: ChangeCallbackOptions): ChangeCallbacks<Value> {
  const onFirstSubscription = ifFunction(options?.onFirstSubscription);
  const onLastSubscriptionRemoved = ifFunction(options?.onLastSubscriptionRemoved);
  // created with the first subscriber, because many observables never have one
  let subscribers: Set<(value: Value) => void> | undefined;
  // the subscribers that are being called; others may subscribe or unsubscribe in the meantime
  let current: ((value: Value) => void)[] | undefined;

  return {
    getSubscriptionCount: () => subscribers?.size ?? 0,

    onChange(callback) {
      if (typeof callback !== 'function') {
        console.warn('TavrinChangeCallbackMixin: passed callback was not a function', callback);
        return () => {};
      }
      // the resource is opened with the first subscriber and closed with the last, even if a function subscribes or unsubscribes twice
      subscribers ??= new Set();
      const wasEmpty = subscribers.size === 0;
      subscribers.add(callback);
      current = undefined;
      if (wasEmpty) onFirstSubscription?.();

      let subscribed: typeof callback | undefined = callback;
      return () => {
        const removed = subscribed !== undefined && subscribers!.delete(subscribed);
        subscribed = undefined;
        if (!removed) return;
        current = undefined;
        if (subscribers!.size === 0) onLastSubscriptionRemoved?.();
      };
    },

    triggerChange(value) {
      if (!subscribers) return value;
      current ??= [...subscribers];
      for (const subscriber of current) {
        try {
          subscriber(value);
        } catch (error) {
          logger.error(error);
        }
      }
      return value;
    },
  };
}
