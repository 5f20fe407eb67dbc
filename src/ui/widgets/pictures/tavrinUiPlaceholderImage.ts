/*
 * Turns a resource name into the address of an illustration that suits the active background. The
 * name is read once, while `src$` is computed from the background and so moves between the dark
 * and the light folder.
 */
import { computed, expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

const files: Record<string, string | undefined> = {
  entries: 'entries-placeholder.png',
  lists: 'lists-placeholder.png',
  workspaces: 'workspaces-placeholder.png',
  dashboards: 'dashboards-placeholder.png',
  automations: 'automations-placeholder.png',
  automationActivities: 'automation-activities-placeholder.png',
  webhooks: 'webhooks-placeholder.png',
};

/** A small illustration for empty screens. */
module('tavrin.ui').component('tavrinUiPlaceholderImage', {
  template: '<img class="tavrin-ui-placeholder-image" alt="" tav-attr="{ src: src$ }" />',
  controller: inject(
    ['$attrs', '$scope', 'BackgroundsService', 'TavrinUrlService'],
    ($attrs, $scope, BackgroundsService, TavrinUrlService) => {
      const { resource } = $attrs;
      const file = files[resource];
      // An unknown resource is no error: after the warning, `src$` is null for any background.
      if (!file) console.warn('tavrinUiPlaceholderImage: No placeholder image found for resource.', resource);
      expose($scope, {
        src$: computed($scope, [BackgroundsService.activeBackground$], (background) => {
          // No background counts as light. For `lists` on a dark one, the path is
          // `/images/dark/lists-placeholder.png`.
          const isDark = background !== null && BackgroundsService.isDarkBackground(background);
          return file ? TavrinUrlService.getStaticPath(`/images/${isDark ? 'dark' : 'light'}/${file}`) : null;
        }),
      });
    },
  ),
});
