/*
 * Registers a component that turns one bound observable table into keyed columns and cells for its
 * template. Both lists are computed from that same observable, so header and cells change
 * together.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

export interface PreviewTable {
  columns: { name: string; iconClassNames: string; isNumber: boolean; isPrimary?: boolean }[];
  rows: (string | null)[][];
}

/** Shows the result of an import in a read-only table. */
lazyModule('tavrin.dialogs').component('tavrinCsvPreviewTable', {
  templateUrl: '/templates/import/tavrin-csv-preview-table',
  controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
    const { table$ } = tavgularComponentBindings<{ table$: ReadOnlyObservableValue<PreviewTable> }>($scope, $attrs, { table$: '<' });
    // Positions serve as keys because names and texts may repeat. Each cell takes isNumber from
    // the column at its index, so a row with more cells than there are columns would throw.
    expose($scope, {
      columns$: computed($scope, [table$], ({ columns }) => columns.map((column, key) => ({ ...column, key }))),
      rows$: computed($scope, [table$], ({ columns, rows }) =>
        rows.map((cells, key) => ({ key, cells: cells.map((text, index) => ({ key: index, text, isNumber: columns[index].isNumber })) })),
      ),
    });
  }),
});
