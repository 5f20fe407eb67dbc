import { inject } from '../../../framework/injectables';
import type { AppConfigProvider } from '../../contracts';

const setUpVirtualElements = inject(['$injector', 'context', 'tavrinLazyLoad'], ($injector, context, tavrinLazyLoad) => {
  let stop: (() => void) | undefined;
  let hasEnded = false;
  // a view whose tags cannot be loaded still has its other fields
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

const forStagesAndTags = (operation: 'findElement' | 'toIds' | 'toKeys') =>
  inject(['$injector', 'context'], ($injector, context) => {
    if (context.virtualElement?.key === 'tags-element') return $injector.get('VirtualTags')[operation](context);
    return context.virtualElement?.isTaskState ? $injector.get('VirtualTaskStates')[operation](context) : context.fallback();
  });

/** The edition for projects. */
export function configureCorvano(provider: AppConfigProvider) {
  provider.assign({
    supportsDashboards: true,
    navigationUserViews: ['USER_WIDGETS', 'USER_KANBAN', 'USER_GROUPED_BAR_CHART', 'USER_GROUPED_PIE_CHART', 'USER_RESOURCE_PLANNING'],
  });
  provider.setInContext('VirtualElementsService.setupVirtualElementsForUserView', setUpVirtualElements);
  provider.setInContext('VirtualElementsService.concretizeVirtualElement', forStagesAndTags('findElement'));
  provider.setInContext('VirtualElementsService.concretizeVirtualCategoryKeys', forStagesAndTags('toIds'));
  provider.setInContext('VirtualElementsService.virtualizeConcreteCategoryIds', forStagesAndTags('toKeys'));
}
