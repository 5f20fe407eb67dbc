import type { ObservableValue as Observable } from '../contracts';
import { ObservableValue } from '../observableValue';

/** The position values on the scope of each repeated item. */
const values = {
  index$: (index: number) => index,
  first$: (index: number) => index === 0,
  last$: (index: number, count: number) => index === count - 1,
  middle$: (index: number, count: number) => index > 0 && index < count - 1,
};
type Name = keyof typeof values;
const names = Object.keys(values) as Name[];

/** The position of one row. Its observables are created on first use, because most rows of a long list never need them. */
export class Place {
  #observables?: Partial<Record<Name, Observable<unknown>>>;

  constructor(
    private index: number,
    private count: number,
  ) {}

  getIndex() {
    return this.index;
  }

  get(name: Name) {
    this.#observables ??= {};
    this.#observables[name] ??= ObservableValue<unknown>(values[name](this.index, this.count));
    return this.#observables[name];
  }

  set(index: number, count: number) {
    if (index === this.index && count === this.count) return;
    this.index = index;
    this.count = count;
    for (const name of names) this.#observables?.[name]?.setValue(values[name](index, count));
  }
}

/** Defines the position values on all scopes, so that nested scopes can read those of their row. `$$place` is on the scope of the row. */
export function definePlaceNames(scopeType: object) {
  for (const name of names) {
    Object.defineProperty(scopeType, name, {
      configurable: true,
      get() {
        return this.$$place?.get(name);
      },
      // a scope may define its own member with this name
      set(value) {
        Object.defineProperty(this, name, { value, writable: true, enumerable: true, configurable: true });
      },
    });
  }
}
