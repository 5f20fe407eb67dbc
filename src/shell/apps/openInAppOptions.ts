/*
 * Lists the apps other than the current one in which a list, or else a workspace, can be opened,
 * which requires the app's type in both the user's app instances and the resource's tags.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';

module('tavrin.apps').factory(
  'getOpenInAppOptions',
  inject(['TavrinControlsShared', 'globals'], ({ apps }, globals) => ({ list, workspace, user }) => {
    const resource = list ?? workspace;
    // Missing tags count as no match, so the result is empty without a user or a resource.
    const has = (tags: readonly { appType: unknown }[] | null | undefined, type: string) =>
      Boolean(tags?.some(({ appType }) => appType === type));
    return Object.values(apps).filter(
      ({ type }) => type !== globals.appType && has(user?.appInstances, type) && has(resource?.resourceTags, type),
    );
  }),
);
