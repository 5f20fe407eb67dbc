/*
 * Registers the two export pages, one for users and one for groups, which share a single
 * controller made by describePage. Data flows one way: resources become a table, the table and the
 * chosen delimiter become CSV text, and that text feeds the preview, the download and the
 * clipboard. Each factory supplies just its texts and the function that builds its table.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, loadResource } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { OrganizationResources } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { buildGroupsTable, buildUsersTable, NEWLINE, previewOf, type Table } from './exportTables';
import { handled } from './pageHelpers';
import { noResources } from './resourceRules';
import type { WithResources } from './types';

/**
 * What differs between the two exports; the rest of the page is common to both.
 */
interface Export {
  titleId: TextId;
  countId: string;
  /** Used for the name of the file and in the text with the count. */
  subject: 'users' | 'groups';
  /**
   * Runs again for each new resources value, so it should depend on its argument alone and leave
   * it unchanged.
   */
  buildTable(resources: OrganizationResources): Table;
}

const describePage = (resources$: WithResources['resources$'], { titleId, countId, subject, buildTable }: Export) => ({
  titleId,
  templateUrl: '/lazy-modules/tavrin.organization.settings/export-page',
  controller: inject(
    ['$scope', '$translate', 'TavrinCSVService', 'TavrinFileService', 'utils'],
    ($scope, $translate, TavrinCSVService, TavrinFileService, utils) => {
      const delimiter$ = ObservableValue(TavrinCSVService.getDefaultExportDelimiter());
      // Before the resources have loaded, the table is built from noResources, so the later steps
      // never meet undefined.
      const table$ = computed($scope, [resources$], (resources) => buildTable(resources ?? noResources));
      // Joins both sources into one computed value and lends its onChange as the subscribe method
      // that loadResource takes. Without delimiter$ here, choosing another delimiter would leave
      // the old text in place.
      const changes = { subscribe: computed($scope, [table$, delimiter$], (...sources) => sources).onChange };
      const { value$: csv$ } = loadResource($scope, changes, async () => {
        // Both values are read when the loader runs, so the text is made from the current table
        // and delimiter. In escapeFormulae a hyphen counts just when a character follows: "-1"
        // matches, while a lone "-" does not.
        const table = table$.getValue();
        // users choose their own names, which a spreadsheet must not run as formulas
        const options = {
          delimiter: delimiter$.getValue().delimiter ?? undefined,
          header: true,
          newline: NEWLINE,
          escapeFormulae: /^[=+@\t\r]|^-./,
        };
        // With no rows the text is empty instead of a single header line, and withCsv then has
        // nothing to act on.
        return table.data.length ? TavrinCSVService.stringify(table, options) : '';
      });
      // Wraps an action so that it runs on the CSV text of that moment. While the text is
      // undefined or empty, the action is skipped.
      const withCsv = (use: (csv: string) => unknown) => handled(async () => csv$.getValue() && use(csv$.getValue()!));

      // In count$ the subject doubles as the name of the variable in the translation: three users
      // give { users: 3 }. The header is not in data and so is not counted.
      expose($scope, {
        delimiter$,
        count$: computed($scope, [table$], ({ data }) => $translate.instant(countId, { [subject]: data.length })),
        preview$: computed($scope, [csv$], (csv = '') => previewOf(csv)),
        getDelimiterDialog: () =>
          TavrinCSVService.getDelimiterSelectionDialog({
            delimiters: TavrinCSVService.getExportDelimiters(),
            selectedDelimiter: delimiter$.getValue(),
          }),
        downloadExport: withCsv((csv) =>
          TavrinFileService.downloadBlob({ blob: TavrinCSVService.makeCSVBlob(csv), filename: `${subject}.csv` }),
        ),
        copyExportToClipboard: withCsv(utils.copyToClipboardWithToast),
      });
    },
  ),
});

lazyModule('tavrin.organization.settings')
  .factory(
    'ExportOrganizationUsersDialog',
    inject(['$filter', 'OrganizationSettingsService'], ($filter, settings) => ({ resources$ }) => {
      const formatDate = $filter<(time: string, withTime: boolean) => string>('dateLocale');
      return settings.createPage(
        describePage(resources$, {
          titleId: 'EXPORT_USERS',
          countId: 'EXPORTED_USER_COUNT',
          subject: 'users',
          // Passes true so that the last activity shows the time as well as the date.
          buildTable: (resources) => buildUsersTable(resources, settings.getUserRoleTitle, (time) => formatDate(time, true)),
        }),
      );
    }),
  )
  .factory(
    'ExportOrganizationGroupsDialog',
    inject(
      ['$translate', 'OrganizationSettingsService', 'TavrinOrganizationService'],
      ($translate, settings, { getGroupName }) =>
        ({ resources$ }) =>
          settings.createPage(
            describePage(resources$, {
              titleId: 'EXPORT_GROUPS',
              countId: 'EXPORTED_GROUPS_COUNT',
              subject: 'groups',
              buildTable: (resources) =>
                buildGroupsTable(resources, settings.getUserRoleTitle, getGroupName, (id) => $translate.instant(id)),
            }),
          ),
    ),
  );
