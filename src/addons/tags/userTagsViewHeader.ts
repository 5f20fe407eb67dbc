/*
 * Puts the add-on, the current tag filter and the ways to their dialogs on the screens of two
 * components of the tags view. Both components use one controller, but each gets its own instance.
 * What they share is tavrinUserTagsFilterByTagId$, so a filter chosen in the dialog shows in both.
 */
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { userAddons } from '../../shared/constants/addons';
import { hasMultipleTags } from './tagRules';

const TavrinUserTagsHeaderController = inject(
  ['$scope', 'AuthenticationService', 'TavrinAddonService', 'tavrinLazyLoad', 'tavrinUserTagsFilterByTagId$', 'TavrinUserTagsService'],
  ($scope, { userSettings$ }, { getUserAddon, getSettingsDialogForUserAddon }, { makeDialog }, filterByTagId$, { tags$ }) => {
    const { id } = userAddons.USER_TAGS;
    expose($scope, {
      addon: getUserAddon(id),
      multipleUserTags$: computed($scope, [userSettings$], hasMultipleTags),
      selectedFilterTag$: computed($scope, [tags$, filterByTagId$], (tags, tagId) => tags.find((tag) => tag.id === tagId) ?? null),
      // Looks the add-on up again, so the dialog gets what getUserAddon returns at the time of the
      // call and not the object exposed above.
      getAddonSettingsDialog: () => getSettingsDialogForUserAddon(getUserAddon(id)),
      UserTagsFilterDialog: makeDialog('tavrin.dialogs', 'UserTagsFilterDialog'),
    });
  },
);

module('tavrin.addons.user')
  .component('tavrinUserTagsViewHeader', {
    templateUrl: '/templates/addons/tavrin-user-tags-view-header',
    controller: TavrinUserTagsHeaderController,
  })
  .component('tavrinUserTagsViewFilter', {
    templateUrl: '/templates/addons/tavrin-user-tags-view-filter',
    controller: TavrinUserTagsHeaderController,
  });
