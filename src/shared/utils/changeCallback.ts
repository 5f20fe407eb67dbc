import { logger } from '../logger';

/** Subscribers of one thing that changes. */
export interface ChangeCallbacks<Value = void> {
  getSubscriptionCount(): number;
  /** Returns the function that ends the subscription. */
  onChange(callback: (value: Value) => void): () => void;
  /** Calls the subscribers with the value and returns it. */
  triggerChange(value: Value): Value;
}

/** For owners that hold something open only while somebody listens. */
export interface ChangeCallbackOptions {
  onFirstSubscription?: () => void;
  onLastSubscriptionRemoved?: () => void;
}

const ifFunction = (option: unknown) => (typeof option === 'function' ? (option as () => void) : undefined);

export function ChangeCallbackMixin<Value = void>(options?: ChangeCallbackOptions): ChangeCallbacks<Value> {
  const onFirstSubscription = ifFunction(options?.onFirstSubscription);
  const onLastSubscriptionRemoved = ifFunction(options?.onLastSubscriptionRemoved);
  const subscribers = new Set<(value: Value) => void>();

  return {
    getSubscriptionCount: () => subscribers.size,

    onChange(callback) {
      if (typeof callback !== 'function') {
        console.warn('TavrinChangeCallbackMixin: passed callback was not a function', callback);
        return () => {};
      }
      // what opens with the first subscriber closes with the last: once each, also for a function that comes or goes twice
      const wasEmpty = subscribers.size === 0;
      subscribers.add(callback);
      if (wasEmpty) onFirstSubscription?.();

      let subscribed: typeof callback | undefined = callback;
      return () => {
        const removed = subscribed !== undefined && subscribers.delete(subscribed);
        subscribed = undefined;
        if (removed && subscribers.size === 0) onLastSubscriptionRemoved?.();
      };
    },

    triggerChange(value) {
      // a copy: subscribers come and go while they are called
      for (const subscriber of [...subscribers]) {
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
