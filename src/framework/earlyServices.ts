import { type Injectables, type Injector, inject } from './injectables';
import { module } from './modules';
import { onSecondPart, secondPart } from './secondPart';

/**
 * Defines default results for services that the first screen injects, although their code is in the second part. Each area has its own
 * in `early.ts`. After the real service has loaded, all calls are forwarded to it:
 *
 * | member                 | before the second part            | when it arrives                                        |
 * | ---------------------- | --------------------------------- | ------------------------------------------------------ |
 * | in the row             | the row's value                   | the real member; an observable (`…$`) follows the real |
 * | `init`                 | nothing                           | is called                                              |
 * | `on…(callback)`        | nothing                           | subscribes; `on…Change(d)` also calls back once        |
 * | any other              | loads the second part: a promise  | is called                                              |
 */
export type EarlyServices = { [Name in keyof Injectables]?: ($injector: Injector) => Partial<Injectables[Name]> };

type Members = Record<string | symbol, unknown>;
type Method = (...values: unknown[]) => unknown;
interface Observable {
  getValue(): unknown;
  setValue(value: unknown): unknown;
  onChange(callback: () => void): unknown;
}

/** Returns the default results until `connect` is called, and then forwards to the real service. */
function makeEarlyService(defaults: Members, waitForReal: () => PromiseLike<unknown>) {
  let real: Members | undefined;
  const waiting = new Set<() => void>();
  const call = (key: string, values: unknown[]) => (real![key] as Method)(...values);

  function subscribe(key: string, values: unknown[]) {
    let unsubscribe: unknown = () => waiting.delete(start);
    function start() {
      unsubscribe = call(key, values);
      // the real service may have newer data than the early values
      if (/Changed?$/.test(key)) (values.at(-1) as Method)();
    }
    waiting.add(start);
    return () => (unsubscribe as Method)();
  }

  function callEarly(key: string, values: unknown[]) {
    if (key in defaults) return (defaults[key] as Method)(...values);
    if (key === 'init') return void waiting.add(() => call(key, values));
    if (/^on[A-Z]/.test(key)) return subscribe(key, values);
    return waitForReal().then(() => call(key, values));
  }

  const service = new Proxy(defaults, {
    get(_, key) {
      if (real) return real[key];
      // promises and AngularJS read these members of every value
      if (typeof key === 'symbol' || key === 'then' || key.startsWith('$$')) return undefined;
      if (key in defaults && (key.endsWith('$') || typeof defaults[key] !== 'function')) return defaults[key];
      // callers may keep a reference to a method, so every call checks again
      return (...values: unknown[]) => (real ? call(key, values) : callEarly(key, values));
    },
  });

  function connect(arrived: Members) {
    real = arrived;
    for (const key of Object.keys(defaults).filter((name) => name.endsWith('$'))) {
      const source = arrived[key] as Observable;
      const follow = () => (defaults[key] as Observable).setValue(source.getValue());
      source.onChange(follow);
      follow();
    }
    for (const start of waiting) start();
    waiting.clear();
  }

  return { service, connect };
}

/** Registers the rows. Code that injects such a service after the second part has loaded gets the real service directly. */
export function registerEarlyServices(rows: EarlyServices) {
  for (const [name, makeDefaults] of Object.entries(rows) as [keyof Injectables, ($injector: Injector) => Members][]) {
    const make = inject(['$injector'], ($injector) => {
      const { service, connect } = makeEarlyService(makeDefaults($injector), () => $injector.get('$q').when(secondPart($injector)));
      // the injector has cached the early service under the name, so the real one is made from its provider
      onSecondPart(`${name}Provider`, (provider) => connect($injector.invoke(provider.$get)));
      return service;
    });
    module('tavrin.early').factory(name, make);
  }
}
