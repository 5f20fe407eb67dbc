/*
 * Compares two repeat directives on the same 5,000 rows: drawing them, changing one, and running a
 * digest that concerns none of them. Both go through one measuring function, which takes the
 * markup and a callback that puts the rows on the scope and returns a setter. The callback hides
 * that one side keeps its rows in an observable value and the other in a plain scope property.
 * Each side runs once without being counted before the runs that are reported.
 */
import type { Injector } from '../src/framework/injectables';

const count = 5000;
const rounds = 21;

interface Row {
  id: number;
  title: string;
  isDone: boolean;
}

type Scope = angular.IScope & { rows?: Row[]; rows$?: unknown; elsewhere?: number };

const makeRows = (): Row[] => Array.from({ length: count }, (_, id) => ({ id, title: `Entry ${id}`, isDone: false }));

/**
 * Sorts the given array in place. With 21 times, the shift picks index 10, the middle.
 */
const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1];

/** Returns the milliseconds for the first rendering, for a change of one row, and for a change elsewhere on the page. */
function measure(injector: Injector, markup: string, start: (scope: Scope, rows: Row[]) => (rows: Row[]) => void) {
  const $rootScope = injector.get('$rootScope');
  const scope = $rootScope.$new() as Scope;
  let rows = makeRows();
  // Must come before compiling, so that the first digest already finds the rows.
  const setRows = start(scope, rows);

  let started = performance.now();
  const element = injector.get('$compile')(markup)(scope);
  document.body.append(element[0]);
  $rootScope.$digest();
  const drawn = performance.now() - started;

  const times = Array.from({ length: rounds }, (_, round) => {
    // Spreads the changes over the list: rounds 0, 1 and 6 change rows 0, 997 and 982. No row is
    // hit twice, because 997 and 5,000 have no common factor.
    const changed = (round * 997) % count;
    // Only the changed row becomes a new object, while the others keep their identity. The copy is
    // made before the clock starts.
    rows = rows.map((row) => (row.id === changed ? { ...row, title: `Changed ${round}` } : row));
    started = performance.now();
    setRows(rows);
    $rootScope.$digest();
    const time = performance.now() - started;
    if (!element[0].children[changed].textContent!.includes(`Changed ${round}`)) throw new Error('The change is not on the page.');
    return time;
  });

  // most changes happen elsewhere, and take as long as the rows add to each digest
  const elsewhere = Array.from({ length: rounds }, (_, round) => {
    started = performance.now();
    scope.elsewhere = round;
    $rootScope.$digest();
    return performance.now() - started;
  });

  // Both sides share one root scope, so watchers left here would run in every digest of the next
  // measurement.
  scope.$destroy();
  element.remove();
  return { drawn, changed: median(times), elsewhere: median(elsewhere) };
}

/** Changes one row of 5,000, and compares it with the framework's own repeat. */
export default async () => {
  // imported here, because the runner first reads this file outside of a page
  const { angular } = await import('../src/framework/angular');
  await import('../src/binding');
  const { ObservableValue } = await import('../src/binding/observableValue');
  const injector = angular.injector(['ng', 'tavgular'], true) as unknown as Injector;
  const own = () =>
    measure(
      injector,
      `<ul><li tav-repeat="row$ in rows$ track by row$.id" tav-class="row$.isDone ? 'done' : 'open'"><b tav-bind="row$.title"></b> <i tav-bind="row$.id"></i></li></ul>`,
      (scope, rows) => {
        const rows$ = ObservableValue(rows);
        scope.rows$ = rows$;
        return rows$.setValue;
      },
    );
  const framework = () =>
    measure(
      injector,
      `<ul><li ng-repeat="row in rows track by row.id" ng-class="row.isDone ? 'done' : 'open'"><b ng-bind="row.title"></b> <i ng-bind="row.id"></i></li></ul>`,
      (scope, rows) => {
        scope.rows = rows;
        return (changed) => {
          scope.rows = changed;
        };
      },
    );

  own();
  framework();
  const ours = own();
  const theirs = framework();
  return {
    'change one row of 5,000, ms': ours.changed,
    "beside the framework's own repeat": ours.changed / theirs.changed,
    'change something beside the rows, ms': ours.elsewhere,
    "beside the framework's own repeat, elsewhere": ours.elsewhere / theirs.elsewhere,
    'draw 5,000 rows, ms': ours.drawn,
    "beside the framework's own repeat, drawing": ours.drawn / theirs.drawn,
  };
};
