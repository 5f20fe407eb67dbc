/*
 * Supplies the template of the organization section with the selection state of
 * SelectedOrganizationService and a lazily loaded dialog for changing it.
 */
import { expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';

module('tavrin.organizations').component('tavrinSelectedOrganizationSection', {
  templateUrl: '/templates/organizations/tavrin-selected-organization-section',
  controller: inject(['$scope', 'SelectedOrganizationService', 'tavrinLazyLoad'], ($scope, SelectedOrganizationService, tavrinLazyLoad) => {
    const { selectedOrganization$, selectableOrganizations$, getOrganizationInfos } = SelectedOrganizationService;
    // The observables keep the view current, whereas isEnabled is read once when the controller is
    // created. The service's functions can be passed on detached because they do not use this.
    expose($scope, {
      showSelectedOrganizationSection: SelectedOrganizationService.isEnabled(),
      organization$: selectedOrganization$,
      selectableOrganizations$,
      getOrganizationInfos,
      OrganizationSelectionDialog: tavrinLazyLoad.makeDialog('tavrin.dialogs', 'OrganizationSelectionDialog'),
    });
  }),
});
