import { ObservableValue } from '../../binding/observableValue';
import '/templates/entries/side-panel.css';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { expose, onScopeEnd } from '../../binding/screen';
import type { AddItemControlConfig } from '../../entries/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FilterTree, List, ListEntry, Uuid } from '../../shared/records';
import type { ListWithElements } from '../userViewShared/userViewFrame';
import type { ChartGroup } from './grouping';

export interface EntriesPanel {
  isOpen$: Observable<boolean>;
  title$: ReadOnlyObservableValue<string>;
  /** The groups or values that select the entries. */
  choices$: ReadOnlyObservableValue<readonly (Pick<ChartGroup, 'name'> & Partial<ChartGroup>)[]>;
  onRemove?(index: number): void;
  lists$: ReadOnlyObservableValue<List[]>;
  /** Returns the filter for a list. Lists for which it throws are left out. */
  getFilter(source: ListWithElements): FilterTree | null;
  isSource(list: List): boolean;
  /** Entries that match the filter but belong to another group. */
  countedElsewhere$?: ReadOnlyObservableValue<ReadonlySet<Uuid>>;
  /** The entries are reloaded when this changes. */
  dependencies$: ReadOnlyObservableValue<unknown>;
  addItemControlConfig?: AddItemControlConfig;
}

/** Shows the entries of the selection in a chart or in the resource plan, docked beside it. */
lazyModule('tavrin.viewModi.userChartShared').component('tavrinChartEntriesPanel', {
  templateUrl: '/templates/viewModi/userChartShared/entries-panel',
  controller: inject(
    ['$attrs', '$scope', 'TavrinUiDialogService', 'tavgularComponentBindings', 'tavrinIsOnMobile', 'tavrinIsOnMobilePhone'],
    ($attrs, $scope, TavrinUiDialogService, tavgularComponentBindings, isOnMobile, isOnMobilePhone) => {
      const { panel } = tavgularComponentBindings<{ panel: EntriesPanel }>($scope, $attrs, { panel: '*' });

      const countedElsewhere$ = panel.countedElsewhere$ ?? ObservableValue<ReadonlySet<Uuid>>(new Set());

      // The dock remembers that the panel was open, but the selection that it showed is lost.
      let wasAskedFor = false;
      onScopeEnd(
        $scope,
        panel.isOpen$.onChange((isOpen) => {
          wasAskedFor ||= isOpen;
        }),
      );

      const makeDialog = () =>
        TavrinUiDialogService.createDialog({
          title: panel.title$.getValue(),
          templateUrl: '/templates/viewModi/userChartShared/entries-dialog',
          isForm: false,
          dialogClassNames: ['tavrin-side-panel'],
          shouldCloseOnStateChange: () => false,
          controller: inject(['$scope'], ($scope) => {
            expose($scope, {
              panel,
              title$: panel.title$,
              choices$: panel.choices$,
              countedElsewhere$,
              /** Entries without a group are not shown. */
              groupOf: ({ id, name }: List, { uuid }: ListEntry) =>
                countedElsewhere$.getValue().has(uuid) ? undefined : { id, title: name },
              badgeConfig: { oneLine: false, openAsModal: isOnMobilePhone },
              orderBy: ['sourceIndex', 'taskIsDone', 'sortOrder', 'uuid'].map((column) => ({ column, direction: 'asc' })),
            });
          }),
        });

      expose($scope, { isOpen$: panel.isOpen$, isOnMobile, getDialog: () => (wasAskedFor ? makeDialog() : null) });
    },
  ),
});
