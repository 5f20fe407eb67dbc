import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { onScopeEnd } from '../../binding/scopeEnd';
import { angular } from '../../framework/angular';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { EntryRow } from './rows';

interface RowsController {
  observe(element: HTMLElement): () => void;
}

module('tavrin.viewModi')
  /** The pane of the grouped entries: tells where it is scrolled to, and the heights of its rows. One observer serves them all. */
  .directive(
    'tavrinGroupedListEntriesPane',
    inject([], () => ({
      restrict: 'A',
      controller: inject(['$element', '$scope'], function (this: RowsController, $element, $scope: any) {
        const [pane] = $element;
        const onScroll = () => $scope.onScroll(pane);
        pane.addEventListener('scroll', onScroll, { passive: true });

        const observer = new ResizeObserver((changes) => {
          for (const { target, borderBoxSize } of changes) {
            const row: EntryRow | undefined = angular.element(target as HTMLElement).data('row');
            const height = borderBoxSize[0].blockSize;
            // 0: it is being dragged or has gone
            if (row && height > 0) $scope.onHeightChanged({ row, height });
          }
        });
        this.observe = (element) => {
          observer.observe(element);
          return () => observer.unobserve(element);
        };
        onScopeEnd($scope, () => {
          pane.removeEventListener('scroll', onScroll);
          observer.disconnect();
        });
      }),
    })),
  )

  .directive(
    'tavrinGroupedListEntriesRow',
    inject([], () => ({
      restrict: 'A',
      require: '^tavrinGroupedListEntriesPane',
      link(scope: any, element: JQLite, _attributes: angular.IAttributes, pane: RowsController) {
        const row$: ReadOnlyObservableValue<EntryRow> = scope.row$;
        onScopeEnd(
          scope,
          row$.stream((row) => element.data('row', row)),
        );
        const row = row$.getValue();
        element.css(scope.getStylesForRow(row));
        if (row.listEntry) element.attr('list-entry-uuid', row.listEntry.uuid);
        // what others add while the list is shown fades in
        if (scope.animationsAreActive$.getValue()) element.addClass('tavrin-grouped-list-entries__row--new');
        onScopeEnd(scope, pane.observe(element[0]));
      },
    })),
  );
