/*
 * Finds an organization by id or email, freezes or unfreezes it, and shows a chart of the cold
 * storage data. A search fills `organization$`, on which both operations act. After a change the
 * organization and the chart are requested again, so the page shows the server's state.
 * `freezeOrUnfreezeInProgress$` keeps a second change from starting while one is running.
 */
import { startAttempt } from '../binding/failureToast';
import { ObservableValue } from '../binding/observableValue';
import { expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import type { AdminOrganization, ChartConfig } from '../shared/records';
import { path } from '../shared/urls';
import { describedError } from '../shared/utils/errorOf';
import { makeServerChart } from './charts';
import { makeLoader, newestOnly } from './parts';
import '/templates/admin/admin-cold-storage.html';

lazyModule('tavrin.admin').controller(
  'AdminControllerColdStorage',
  inject(
    ['$injector', '$scope', 'AdminChartService', 'AdminOrganizationService', 'TavrinConfirmService', 'TavrinRestInternal', 'ToastService'],
    (
      $injector,
      $scope,
      AdminChartService,
      { getOrganization, getOrganizations },
      TavrinConfirmService,
      TavrinRestInternal,
      ToastService,
    ) => {
      const graphContainer$ = ObservableValue<HTMLCanvasElement | null>(null);
      const draw = makeServerChart($scope, AdminChartService, graphContainer$);
      const loader = makeLoader<{ graphConfig: ChartConfig }>($injector, $scope, {
        title: 'The chart could not be loaded.',
        request: () => TavrinRestInternal.get('admin/cold-storage-data'),
        apply: ({ graphConfig }) => draw(graphConfig),
      });
      const { organizationSearchQuery$, organization$, freezeOrUnfreezeInProgress$ } = expose($scope, {
        graphContainer$,
        organizationSearchQuery$: ObservableValue(''),
        organization$: ObservableValue<AdminOrganization | null>(null),
        freezeOrUnfreezeInProgress$: ObservableValue(false),
        loader,
        // `find` is async, so its own "not found" error arrives as a rejection and is reported
        // like a failed request.
        findOrganization() {
          const tellFailure = startChange();
          return showFound(find(organizationSearchQuery$.getValue().trim())).catch(tellFailure);
        },
        freezeOrganization,
        unfreezeOrganization: () => change('unfreeze'),
      });
      // Searches and changes share this one function, so `newestOnly` handles their results as a
      // single sequence.
      const showFound = newestOnly<AdminOrganization>($scope, (organization) => organization$.setValue(organization));
      const startChange = () => startAttempt($injector, { action: 'cold storage' });

      async function find(text: string) {
        // Text that starts with a digit and has no "@" is taken as an id, such as 42. Anything
        // else is searched as an email, even if it starts with a digit.
        if (/^\d/.test(text) && !text.includes('@')) return getOrganization(text);
        // Empty text sends no request and ends in the same error as an email without a match. Of
        // several matches the first is used.
        const [first] = text ? (await getOrganizations({ skip: 0, email: text })).organizations : [];
        if (!first) throw describedError("Couldn't find any organization for that email.");
        return getOrganization(first.id);
      }

      // Only freezing asks for confirmation; unfreezing calls `change` directly.
      async function freezeOrganization() {
        const organization = organization$.getValue();
        if (!organization || freezeOrUnfreezeInProgress$.getValue()) return;
        const { name, users } = organization;
        const isConfirmed = await TavrinConfirmService.confirmAsBoolean({
          title: `Freeze "${name}"?`,
          text: `This organization has ${users.length === 1 ? 'one member' : `${users.length} members`}.`,
          okButtonText: 'Freeze',
        });
        if (isConfirmed) await change('freeze');
      }

      // Checks the progress flag again, because another change may have started while the
      // confirmation was open.
      async function change(operation: 'freeze' | 'unfreeze') {
        const organization = organization$.getValue();
        if (!organization || freezeOrUnfreezeInProgress$.getValue()) return;
        const tellFailure = startChange();
        freezeOrUnfreezeInProgress$.setValue(true);
        try {
          await (operation === 'freeze'
            ? TavrinRestInternal.put(path`admin/organizations/${organization.id}/freeze`, {})
            : TavrinRestInternal.put(path`admin/organizations/${organization.id}/unfreeze`, {}));
          // Waiting here means that the success toast appears only when the new state has been
          // read as well.
          await showFound(getOrganization(organization.id));
          ToastService.create({ type: 'success', title: 'Done', showOkayButton: true, timeout: 5000 });
          // Not awaited, so the buttons need not wait for the chart.
          void loader.load();
        } catch (error) {
          tellFailure(error);
        }
        // Also reached after a failure, because the catch block does not throw again; otherwise
        // the flag would block further changes.
        freezeOrUnfreezeInProgress$.setValue(false);
      }

      void loader.load();
    },
  ),
);
