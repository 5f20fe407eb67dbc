import { startAttempt } from '../binding/failureToast';
import { ObservableValue } from '../binding/observableValue';
import { expose, onScopeEnd } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import type { ChartConfig } from '../shared/records';
import { makeServerChart } from './charts';
import { newestOnly } from './parts';
import '/templates/admin/admin-active-users.html';
import '/templates/admin/admin-summary.html';

lazyModule('tavrin.admin')
  .controller(
    'AdminControllerSummary',
    inject(['$scope', 'TavrinRestInternal'], ($scope, TavrinRestInternal) => {
      const { userCount$, summaryIsLoading$ } = expose($scope, {
        userCount$: ObservableValue<number>(),
        summaryIsLoading$: ObservableValue(false),
      });
      const show = newestOnly<{ users: number }>($scope, ({ users }) => userCount$.setValue(users));
      async function load() {
        summaryIsLoading$.setValue(true);
        // keep the last count, because the next request follows soon
        await show(TavrinRestInternal.get('admin/summary')).catch(console.warn);
        setTimeout(() => summaryIsLoading$.setValue(false), 500);
      }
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
        const { graphContainer$, days$, includeHotTableCount$, activeUsers$, hotTables$ } = expose($scope, {
          graphContainer$: ObservableValue<HTMLCanvasElement | null>(null),
          days$: ObservableValue(5),
          includeHotTableCount$: ObservableValue(false),
          activeUsers$: ObservableValue<number | string>(''),
          hotTables$: ObservableValue<number | string>(''),
          reload,
        });
        const draw = makeServerChart($scope, AdminChartService, graphContainer$);
        const show = newestOnly<{ graphConfig: ChartConfig; activeUserCount: number; hotTableCount: number | string }>(
          $scope,
          async ({ graphConfig, activeUserCount, hotTableCount }) => {
            await draw(graphConfig);
            hotTables$.setValue(hotTableCount);
            activeUsers$.setValue(activeUserCount);
          },
        );
        function reload() {
          const query = { days: days$.getValue(), includeHotTableCount: includeHotTableCount$.getValue() };
          const tellFailure = startAttempt($injector, { title: 'The active users could not be loaded.' });
          show(TavrinRestInternal.get('admin/active-user-data', query)).catch(tellFailure);
        }
        reload();
      },
    ),
  );
