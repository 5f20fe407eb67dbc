/** The components of the console's pages: tables, choices, charts and toasts. */
import type { ObservableValue, ReadOnlyObservableValue } from '../binding/contracts';
import { expose, onScopeEnd } from '../binding/screen';
import { inject } from '../framework/injectables';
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

/** Wraps a request so that only the response or failure of the latest call counts, and none after the scope has ended. */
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
  .component('tavrinAdminChart', {
    template: '<canvas role="img" aria-label="Chart"></canvas>',
    controller: inject(
      ['$attrs', '$element', '$scope', 'tavgularComponentBindings'],
      ($attrs, $element, $scope, tavgularComponentBindings) => {
        const { canvas$ } = tavgularComponentBindings<{ canvas$: ObservableValue<HTMLCanvasElement | null> }>($scope, $attrs, {
          canvas$: '=',
        });
        canvas$.setValue($element[0].querySelector('canvas'));
        onScopeEnd($scope, () => canvas$.setValue(null));
      },
    ),
  });
