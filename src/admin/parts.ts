/** The components of the console's pages: tables, choices, charts and toasts. */
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../binding/contracts';
import { startAttempt } from '../binding/failureToast';
import { ObservableValue } from '../binding/observableValue';
import { expose, onScopeEnd } from '../binding/screen';
import { type Injector, inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import '/templates/admin/admin-layout.html';

export interface AdminTable {
  headers: { key: number; text: string; isNumber: boolean }[];
  rows: { key: number; cells: AdminTable['headers'] }[];
}

export function toTable(headers: string[], rows: unknown[][]): AdminTable {
  const toCells = (values: unknown[]) =>
    values.map((value, key) => ({ key, text: String(value ?? ''), isNumber: typeof rows[0]?.[key] === 'number' }));
  return { headers: toCells(headers), rows: rows.map((values, key) => ({ key, cells: toCells(values) })) };
}

/** A button that shows the selected option and opens a dialog to change it. */
export interface AdminChoice<Option = unknown> {
  label$: ReadOnlyObservableValue<string>;
  getDialog(): unknown;
  select(option: Option): void;
}

/**
 * Wraps a request so that only the response or failure of the latest call counts, and none after the scope has ended. Resolves with whether
 * it was the latest.
 */
export function newestOnly<Response>(scope: angular.IScope, apply: (response: Response) => unknown) {
  let newest = 0;
  onScopeEnd(scope, () => newest++);
  return async (request: PromiseLike<Response>) => {
    const own = ++newest;
    try {
      const response = await request;
      if (own === newest) await apply(response);
    } catch (error) {
      if (own === newest) throw error;
    }
    return own === newest;
  };
}

/** What a page or section loads. `<tavrin-admin-failure>` shows that it has failed, and offers to try again. */
export interface AdminLoader {
  isLoading$: ReadOnlyObservableValue<boolean>;
  hasFailed$: ReadOnlyObservableValue<boolean>;
  load(): Promise<void>;
  /** Loads again without the user asking for it, so the message about a failure stays until a request succeeds. */
  refresh(): Promise<void>;
}

interface Loading<Response> {
  /** The title of the message about a failure. Without it there is no message. */
  title?: string;
  request(): PromiseLike<Response>;
  apply(response: Response): unknown;
}

export function makeLoader<Response>(
  $injector: Injector,
  scope: angular.IScope,
  { title, request, apply }: Loading<Response>,
): AdminLoader {
  const [isLoading$, hasFailed$] = [ObservableValue(false), ObservableValue(false)];
  const show = newestOnly(scope, apply);
  async function refresh() {
    const tellFailure = title && startAttempt($injector, { title });
    isLoading$.setValue(true);
    try {
      if (!(await show(request()))) return;
      hasFailed$.setValue(false);
    } catch (error) {
      console.warn(title, error);
      hasFailed$.setValue(true);
      if (tellFailure) tellFailure(error);
    }
    isLoading$.setValue(false);
  }
  return {
    isLoading$,
    hasFailed$,
    refresh,
    load() {
      hasFailed$.setValue(false);
      return refresh();
    },
  };
}

lazyModule('tavrin.admin')
  .component('tavrinAdminTable', {
    templateUrl: '/lazy-modules/tavrin.admin/admin-table',
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      const { table$ } = tavgularComponentBindings<{ table$: ReadOnlyObservableValue<AdminTable> }>($scope, $attrs, { table$: '$' });
      expose($scope, { table$ });
    }),
  })
  .component('tavrinAdminChoice', {
    templateUrl: '/lazy-modules/tavrin.admin/admin-choice',
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      const { choice } = tavgularComponentBindings<{ choice: AdminChoice }>($scope, $attrs, { choice: '*' });
      expose($scope, { label$: choice.label$, getDialog: choice.getDialog, select: choice.select });
    }),
  })
  .component('tavrinAdminFailure', {
    templateUrl: '/lazy-modules/tavrin.admin/admin-failure',
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      const { loader } = tavgularComponentBindings<{ loader: AdminLoader }>($scope, $attrs, { loader: '*' });
      expose($scope, { hasFailed$: loader.hasFailed$, load: loader.load });
    }),
  })
  .component('tavrinAdminChart', {
    template: '<canvas role="img" aria-label="Chart"></canvas>',
    controller: inject(
      ['$attrs', '$element', '$scope', 'tavgularComponentBindings'],
      ($attrs, $element, $scope, tavgularComponentBindings) => {
        const { canvas$ } = tavgularComponentBindings<{ canvas$: Observable<HTMLCanvasElement | null> }>($scope, $attrs, {
          canvas$: '=',
        });
        canvas$.setValue($element[0].querySelector('canvas'));
        onScopeEnd($scope, () => canvas$.setValue(null));
      },
    ),
  });
