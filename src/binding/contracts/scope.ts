import type {
  NamedObservables,
  NamedValuesOf,
  Observables,
  ObservableValue,
  ObservableValueOptions,
  ReadOnlyObservableValue,
  ValuesOf,
} from './observables';
import type { KeyValueStorage } from './storage';

/** Has the default value until the first result arrives. Errors are logged, and the value is kept. */
interface MakeAsyncComputed {
  <const Several extends Observables, Result, Default = undefined>(
    dependencies: Several,
    compute: (...values: ValuesOf<Several>) => Result | PromiseLike<Result>,
    defaultValue?: Default,
    options?: ObservableValueOptions<Result | Default>,
  ): ReadOnlyObservableValue<Result | Default>;
  <Several extends NamedObservables, Result, Default = undefined>(
    dependencies: Several,
    compute: (values: NamedValuesOf<Several>) => Result | PromiseLike<Result>,
    defaultValue?: Default,
    options?: ObservableValueOptions<Result | Default>,
  ): ReadOnlyObservableValue<Result | Default>;
}

type CleanUp = () => void;

/** Observables that unsubscribe from their sources when the scope is destroyed. Services create theirs on the root scope. */
export interface ScopeObservables {
  AsyncComputedObservableValue: MakeAsyncComputed;
  /** The setup function updates the observable, and returns the functions that end its subscriptions. */
  setupObservableValue<Value>(setup: (observable: ObservableValue<Value>) => CleanUp | readonly CleanUp[]): ReadOnlyObservableValue<Value>;
  /** Stored in local storage, or in the given storage. */
  PersistedObservableValue<Value>(options: {
    key: string;
    value: Value;
    storage?: Pick<KeyValueStorage, 'getItem' | 'setItem'>;
  }): ObservableValue<Value>;
}

/** Flags that are available in every template. */
interface ScopeFlags {
  /** A phone or a tablet. */
  isOnMobile: boolean;
  isOnMobilePhone: boolean;
  isOnTablet: boolean;
  isInsideElectron: boolean;
  /** The element categories by id, once they have loaded. */
  ecMapReady$: ReadOnlyObservableValue<unknown>;
}

declare module 'angular' {
  interface IRootScopeService extends ScopeObservables, ScopeFlags {
    /** AngularJS sets this when the scope is destroyed. */
    readonly $$destroyed?: boolean;
  }

  interface ICompileService {
    $$addBindingClass(element: JQLite): void;
    $$addBindingInfo(element: JQLite, expression: string): void;
    $$createComment(directive: string, expression?: string): Comment;
  }

  namespace animate {
    interface IAnimationPromise {
      /** Calls back immediately after the animation, without waiting for a digest. */
      done(callback: (response?: boolean) => void): void;
    }
  }
}
