/*
 * Registers two independent admin controllers. The first polls the number of users and shows a
 * loading flag around each poll, until its scope ends. The second loads active user figures for a
 * chosen number of days, draws the chart that comes with them and then shows the counts.
 */
import { ObservableValue } from '../binding/observableValue';
import { expose, onScopeEnd } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import type { ChartConfig } from '../shared/records';
import { makeServerChart } from './charts';
import { makeLoader } from './parts';
import '/templates/admin/admin-active-users.html';
import '/templates/admin/admin-summary.html';

lazyModule('tavrin.admin')
  .controller(
    'AdminControllerSummary',
    inject(['$injector', '$scope', 'TavrinRestInternal'], ($injector, $scope, TavrinRestInternal) => {
      // Undefined until the first answer arrives.
      const userCount$ = ObservableValue<number>();
      const summaryIsLoading$ = ObservableValue(false);
      const loader = makeLoader<{ users: number }>($injector, $scope, {
        request: () => TavrinRestInternal.get('admin/summary'),
        apply: ({ users }) => userCount$.setValue(users),
      });
      async function load() {
        summaryIsLoading$.setValue(true);
        await loader.refresh();
        // Holds the flag for another half second, so that it remains noticeable when the answer
        // comes at once.
        setTimeout(() => summaryIsLoading$.setValue(false), 500);
      }
      expose($scope, { userCount$, summaryIsLoading$, loader });
      // The first tick comes after ten seconds, hence the direct call below. Without clearing the
      // interval, polling would go on after the page is left.
      const timer = setInterval(load, 10_000);
      onScopeEnd($scope, () => clearInterval(timer));
      void load();
    }),
  )
  .controller(
    'AdminControllerActiveUsers',
    inject(
      ['$injector', '$scope', 'AdminChartService', 'TavrinRestInternal'],
      ($injector, $scope, AdminChartService, TavrinRestInternal) => {
        const graphContainer$ = ObservableValue<HTMLCanvasElement | null>(null);
        const [days$, includeHotTableCount$] = [ObservableValue(5), ObservableValue(false)];
        // Empty text stands in until the first answer.
        const activeUsers$ = ObservableValue<number | string>('');
        const hotTables$ = ObservableValue<number | string>('');
        const draw = makeServerChart($scope, AdminChartService, graphContainer$);
        const loader = makeLoader<{ graphConfig: ChartConfig; activeUserCount: number; hotTableCount: number | string }>(
          $injector,
          $scope,
          {
            title: 'The active users could not be loaded.',
            // Both fields are read when the request starts, so a reload picks up what was entered
            // since.
            request: () =>
              TavrinRestInternal.get('admin/active-user-data', {
                days: days$.getValue(),
                includeHotTableCount: includeHotTableCount$.getValue(),
              }),
            async apply({ graphConfig, activeUserCount, hotTableCount }) {
              // Awaited first, so the counts change only after the chart is drawn; if drawing
              // fails, the previous counts stay.
              await draw(graphConfig);
              hotTables$.setValue(hotTableCount);
              activeUsers$.setValue(activeUserCount);
            },
          },
        );
        expose($scope, { graphContainer$, days$, includeHotTableCount$, activeUsers$, hotTables$, loader, reload: loader.load });
        void loader.load();
      },
    ),
  );
