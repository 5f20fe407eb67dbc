/*
 * Makes CSV text from a grouped bar chart by building its table and passing that to the CSV
 * service with a header row.
 */
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { getLocaleForDecimalFormat } from '../../shared/utils/numbers';
import { formulaStart } from '../userChartShared/csvFormulas';
import { type BarChartExport, buildBarChartTable } from './csvTable';

/**
 * Merges the factory into the interface of injectables, which gives its name a type.
 */
declare module '../../framework/injectables' {
  interface Injectables {
    /** Resolves with the CSV text. */
    exportGroupedBarChartAsCSV: (chart: BarChartExport) => angular.IPromise<string>;
  }
}

lazyModule('tavrin.viewModi.userGroupedBarChart').factory(
  'exportGroupedBarChartAsCSV',
  inject(['$translate', 'AuthenticationService', 'TavrinCSVService'], ($translate, AuthenticationService, TavrinCSVService) => (chart) => {
    // Decimals follow the user's setting, while the delimiter below is a comma for everyone.
    const locale = getLocaleForDecimalFormat(AuthenticationService.getUserSettings().decimalFormat);
    const table = buildBarChartTable(chart, (id) => $translate.instant(id), locale);
    return TavrinCSVService.stringify(table, { delimiter: ',', header: true, escapeFormulae: formulaStart });
  }),
);
