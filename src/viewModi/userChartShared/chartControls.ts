/*
 * Registers three components that the charts use around their drawing: a choice of an element, the
 * icon of a group, and a loading or failure state. Each controller reads its attributes through
 * `tavgularComponentBindings` and hands the result to its template with `expose`. The components
 * keep no state of their own: choices and retries go back to the parent through callbacks, and the
 * new state returns through the bound observables.
 */
import { ObservableValue } from '../../binding/observableValue';
import '/templates/viewModi/userChartShared/chart.css';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ChartElement, ChartGroup } from './grouping';

interface OptionBindings {
  label$: ReadOnlyObservableValue<string>;
  options$: ReadOnlyObservableValue<readonly ChartElement[]>;
  /** If this is missing, the button adds something. */
  selected$?: ReadOnlyObservableValue<ChartElement | undefined>;
  onSelect(locals: { option: ChartElement }): void;
}

interface StatusBindings {
  isLoaded$: ReadOnlyObservableValue<unknown>;
  hasFailed$: ReadOnlyObservableValue<boolean>;
  onRetry(): void;
}

lazyModule('tavrin.viewModi.userChartShared')
  /** Shows by what a chart is grouped, coloured or sized, and offers alternatives. */
  .component('tavrinChartOption', {
    templateUrl: '/templates/viewModi/userChartShared/option',
    controller: inject(
      ['$attrs', '$scope', 'tavgularComponentBindings', 'tavrinLazyLoad'],
      ($attrs, $scope, tavgularComponentBindings, tavrinLazyLoad) => {
        const given = tavgularComponentBindings<OptionBindings>($scope, $attrs, {
          label$: '$',
          options$: '$',
          selected$: '?$',
          onSelect: '&',
        });
        // The template can rely on `selected$`, because an observable that holds undefined
        // replaces a missing binding.
        expose($scope, {
          label$: given.label$,
          selected$: given.selected$ ?? ObservableValue(undefined),
          // A null option ends here, so the parent's `onSelect` receives real elements only.
          select: (option: ChartElement | null) => option && given.onSelect({ option }),
          // Reads the observables at the time of the call. The dialog thus starts with the current
          // title, options and selection, but does not follow later changes.
          getDialog: () =>
            tavrinLazyLoad.makeDialog(
              'tavrin.dialogs',
              'TavrinUiSelectDialog',
            )({
              title: given.label$.getValue(),
              key: 'key',
              displayKey: 'name',
              options: given.options$.getValue(),
              initialOption: given.selected$?.getValue(),
              submitOnSelect: true,
              getIconClassNamesForOption: (option) => (option as ChartElement).iconClassNames,
            }),
        });
      },
    ),
  })

  /** Shows the picture or icon of a group. Due dates have none. */
  .component('tavrinChartGroupIcon', {
    templateUrl: '/templates/viewModi/userChartShared/group-icon',
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      // The fallback of 18 applies when the attribute is left out.
      const { group$, size = 18 } = tavgularComponentBindings<{ group$: ReadOnlyObservableValue<ChartGroup>; size?: number }>(
        $scope,
        $attrs,
        {
          group$: '$',
          size: '?*',
        },
      );
      expose($scope, { group$, size });
    }),
  })

  /** Shown instead of numbers that are still loading or could not be loaded. */
  .component('tavrinChartStatus', {
    templateUrl: '/templates/viewModi/userChartShared/status',
    controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
      const { isLoaded$, hasFailed$, onRetry } = tavgularComponentBindings<StatusBindings>($scope, $attrs, {
        isLoaded$: '$',
        hasFailed$: '$',
        onRetry: '&',
      });
      // The wrapper drops whatever arguments the template passes, because `onRetry` takes none.
      expose($scope, { isLoaded$, hasFailed$, retry: () => onRetry() });
    }),
  });
