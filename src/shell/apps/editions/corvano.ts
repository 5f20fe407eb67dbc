/*
 * Sets up the edition for projects: its flags, the views in its navigation, and the virtual
 * elements of user views. When a view is set up, the tags code is loaded lazily, and the task
 * states take over if that fails. The mappings choose between the same two sources by the key of
 * an element.
 */
import { inject } from '../../../framework/injectables';
import type { AppConfigProvider } from '../../contracts';
import { contextOf } from '../contextOf';
import { findTaskStates, makeVirtualMappings } from '../virtualMappings';

const setUpContext = contextOf('VirtualElementsService.setupVirtualElementsForUserView');
/**
 * Returns the stop function at once, while loading continues. If the view ends first, hasEnded
 * keeps setUp from running, as nobody would be left to stop it.
 */
const setUpVirtualElements = inject(['$injector', setUpContext, 'tavrinLazyLoad'], ($injector, context, tavrinLazyLoad) => {
  let stop: (() => void) | undefined;
  let hasEnded = false;
  // if the tags cannot be loaded, the view still has its other fields
  void tavrinLazyLoad
    .load('tavrin.corvano.virtualTags', ['VirtualTags'])
    .then(
      ({ VirtualTags }) => VirtualTags,
      () => $injector.get('VirtualTaskStates'),
    )
    .then(({ setUp }) => {
      if (!hasEnded) stop = setUp(context);
    });
  return () => {
    hasEnded = true;
    stop?.();
  };
});

/**
 * VirtualTags is fetched by name within the callback, so configuring the edition does not need it
 * yet.
 */
const mappings = makeVirtualMappings(($injector, element) =>
  element.key === 'tags-element' ? $injector.get('VirtualTags') : findTaskStates($injector, element),
);

/** Configures the edition for projects. */
export function configureCorvano(provider: AppConfigProvider) {
  provider.assign({
    supportsDashboards: true,
    navigationUserViews: ['USER_WIDGETS', 'USER_KANBAN', 'USER_GROUPED_BAR_CHART', 'USER_GROUPED_PIE_CHART', 'USER_RESOURCE_PLANNING'],
  });
  provider.setInContext('VirtualElementsService.setupVirtualElementsForUserView', setUpVirtualElements);
  provider.setInContext('VirtualElementsService.concretizeVirtualElement', mappings.findElement);
  provider.setInContext('VirtualElementsService.concretizeVirtualCategoryKeys', mappings.toIds);
  provider.setInContext('VirtualElementsService.virtualizeConcreteCategoryIds', mappings.toKeys);
}
