import { reasonsToCloseDialog } from '../shared/constants/dialogs';
import { type Injectables, type Injector, inject } from './injectables';
import { module } from './modules';

/** What is not built yet: the sentence says what happens meanwhile. With `make`, a small working version stands in; dialogs say it themselves. */
export interface StandIn<Service> {
  meanwhile: string;
  make?: ($injector: Injector) => Service;
}

/** The rows of an area's `pending.ts`, by the names under which the things will be injected. */
export type Pending = { [Name in keyof Injectables]?: StandIn<Injectables[Name]> };

/** A service that fails with a clear message when something of it is used. */
function missing(name: string, meanwhile: string): any {
  const fail = () => {
    throw new Error(`${name} is not built yet. ${meanwhile}`);
  };
  return new Proxy(fail, {
    // promises and AngularJS ask every value for these
    get: (_, key) => (typeof key === 'symbol' || key === 'then' || key === '$$hashKey' ? undefined : fail()),
  });
}

/** A method that a small working version lacks says so when it is called. */
function withMissingMembers(service: unknown, name: string, meanwhile: string) {
  if (!service || Object.getPrototypeOf(service) !== Object.prototype) return service;
  return new Proxy(service as Record<string | symbol, unknown>, {
    get(members, key) {
      // promises, JSON and AngularJS probe every value for these
      if (typeof key === 'symbol' || key in members || /^(\$|(then|toJSON|window|nodeName|nodeType|length)$)/.test(key))
        return members[key];
      return () => {
        throw new Error(`${name}.${key} is not built yet. ${meanwhile}`);
      };
    },
  });
}

/** A dialog that says that it is not built, also for those that stand in a record. */
function dialogToCome($injector: Injector, meanwhile: string): any {
  const makeDialog = () => {
    const dialog = $injector.get('TavrinConfirmService').getAlertDialog({ title: 'Not built yet', text: meanwhile });
    return {
      ...dialog,
      // a sentence needs no side panel, whatever the real dialog will be opened as; and it chooses nothing: as if cancelled
      open: () => dialog.open().then(() => $injector.get('$q').reject(reasonsToCloseDialog.cancelButtonClicked)),
    };
  };
  const standIn: unknown = new Proxy(makeDialog, {
    get: (_, key) => (typeof key === 'symbol' || key === 'then' || key === '$$hashKey' ? undefined : standIn),
  });
  return standIn;
}

/** Registers the rows. A real service of the same name takes the stand-in's place: the row can then go. */
export function registerPending(rows: Pending) {
  for (const [name, { meanwhile, make }] of Object.entries(rows) as [keyof Injectables, StandIn<any>][]) {
    module('tavrin.pending').factory(
      name,
      inject(['$injector'], ($injector) => {
        if (make) return withMissingMembers(make($injector), name, meanwhile);
        return name.endsWith('Dialog') ? dialogToCome($injector, meanwhile) : missing(name, meanwhile);
      }),
    );
  }
}
