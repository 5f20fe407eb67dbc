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

/** Holds the default until the first result arrives; a rejection is logged and keeps the value. */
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

/** Observables that stop following their sources when the scope is destroyed. Services make theirs on the root scope. */
export interface ScopeObservables {
  AsyncComputedObservableValue: MakeAsyncComputed;
  /** The setup fills the observable and returns what ends its subscriptions. */
  setupObservableValue<Value>(setup: (observable: ObservableValue<Value>) => CleanUp | readonly CleanUp[]): ReadOnlyObservableValue<Value>;
  /** Kept in local storage, or in the storage given. */
  PersistedObservableValue<Value>(options: {
    key: string;
    value: Value;
    storage?: Pick<KeyValueStorage, 'getItem' | 'setItem'>;
  }): ObservableValue<Value>;
}

/** Flags that every template can read. */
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
    /** AngularJS sets this when the scope ends. */
    readonly $$destroyed?: boolean;
  }

  interface ICompileService {
    $$addBindingClass(element: JQLite): void;
    $$addBindingInfo(element: JQLite, expression: string): void;
    $$createComment(directive: string, expression?: string): Comment;
  }
}
