import type { AppConfigProvider } from '../../contracts';

/** The edition for projects. */
export function configureCorvano(provider: AppConfigProvider) {
  provider.assign({
    supportsDashboards: true,
    navigationUserViews: ['USER_WIDGETS', 'USER_KANBAN', 'USER_GROUPED_BAR_CHART', 'USER_GROUPED_PIE_CHART', 'USER_RESOURCE_PLANNING'],
  });
  // The edition's own components go here: provider.transformComponent(…) for the side panel.
}
