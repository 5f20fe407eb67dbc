/*
 * Registers a dialog that lists the users who registered in the last days and exports them as CSV.
 * `loadRegistrations` empties the list and starts the loader, whose `request` gets the users and
 * whose `apply` stores them with a summary. `table$` shows only the first `limit$` of them, while
 * the export writes all that are loaded. The controller starts the first load itself.
 */
import { ObservableValue } from '../binding/observableValue';
import { computed, expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import { moment } from '../shared/dateTime';
import type { Registration } from '../shared/records';
import { makeLoader, toTable } from './parts';

const headers = ['Name', 'Language', 'Installed Apps', 'Primary Email', 'Email Verified', 'Registration Date'];
const pageSize = 100;

const controller = inject(
  ['$injector', '$scope', 'SharedAppLogic', 'TavrinCSVService', 'TavrinFileService', 'TavrinRestInternal'],
  ($injector, $scope, SharedAppLogic, TavrinCSVService, TavrinFileService, TavrinRestInternal) => {
    const users$ = ObservableValue<Registration[]>([]);
    const limit$ = ObservableValue(pageSize);
    // Must keep the order of `headers`, for both the table and the CSV. A user without apps gets
    // `-`, which the export does not escape, because its pattern requires a character after the
    // hyphen.
    const cellsOf = ({ fullname, language, apps, email, isVerified, registered_at }: Registration) => [
      fullname,
      language,
      apps.map((type) => SharedAppLogic.getAppShortName(type)).join(', ') || '-',
      email,
      isVerified,
      moment(registered_at).format('L LT'),
    ];
    const sinceDays$ = ObservableValue(1);
    const exporting$ = ObservableValue(false);
    const summary$ = ObservableValue('');
    const loader = makeLoader($injector, $scope, {
      title: 'The registrations could not be loaded.',
      async request() {
        // correct the value here and not while the user types, because an empty input would change to 1
        const sinceDays = Math.max(Math.trunc(Number(sinceDays$.getValue())) || 0, 1);
        // Writes the corrected value back to the input: 2.7 becomes 2, while 0, negative numbers
        // and texts that are no number become 1.
        sinceDays$.setValue(sinceDays);
        const { users } = await TavrinRestInternal.get<{ users: Registration[] }>('admin/registrations', { sinceDays });
        // The days travel with the users, so the summary names the period that was requested even
        // if the input has changed since.
        return { users, sinceDays };
      },
      apply({ users, sinceDays }) {
        users$.setValue(users);
        summary$.setValue(`${users.length} users registered in the last ${sinceDays} days`);
      },
    });
    expose($scope, {
      sinceDays$,
      loader,
      summary$,
      exporting$,
      users$,
      limit$,
      table$: computed($scope, [users$, limit$], (users, limit) => toTable(headers, users.slice(0, limit).map(cellsOf))),
      loadRegistrations,
      // Going past the end is harmless: of 250 users, limits of 100, 200 and 300 show 100, 200 and
      // 250.
      increaseLimit: () => limit$.setValue(limit$.getValue() + pageSize),
      exportToCSV,
    });

    function loadRegistrations() {
      if (loader.isLoading$.getValue()) return;
      users$.setValue([]);
      limit$.setValue(pageSize);
      // The loader handles failed requests itself, so the promise can be ignored.
      void loader.load();
    }

    async function exportToCSV() {
      if (users$.getValue().length === 0 || exporting$.getValue()) return;
      exporting$.setValue(true);
      try {
        // names are chosen by strangers, so make sure that a spreadsheet does not run them as formulas
        const csv = await TavrinCSVService.stringify(
          { fields: headers, data: users$.getValue().map(cellsOf) },
          { escapeFormulae: /^[=+@\t\r]|^-./ },
        );
        await TavrinFileService.downloadBlob({ blob: TavrinCSVService.makeCSVBlob(csv), filename: 'tavrin-registrations.csv' });
      } finally {
        exporting$.setValue(false);
      }
    }

    // Must stay below the creation of `loader`, which `loadRegistrations` uses.
    loadRegistrations();
  },
);

lazyModule('tavrin.admin').factory(
  'AdminRegistrationsDialog',
  inject(
    ['TavrinUiDialogService'],
    ({ createDialog }) =>
      () =>
        createDialog({ title: 'Registrations', templateUrl: '/lazy-modules/tavrin.admin/admin-registrations-dialog', controller }),
  ),
);
