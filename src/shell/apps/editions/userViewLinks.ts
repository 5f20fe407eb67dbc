import { lazyModules } from '../../../framework/lazyModules';
import type { AppConfig, NavigationUserView } from '../../contracts';

/** The state that opens the user's preferred view of each kind, and the icon of the link to it. */
const links = {
  USER_TODAY: ['userToday', 'today'],
  USER_AGENDA: ['userAgenda', 'week'],
  USER_ALL: ['userAll', 'bulk'],
  USER_DONE: ['userDone', 'check'],
  USER_WIDGETS: ['userWidgets', 'mode_widgets'],
  USER_KANBAN: ['userKanban', 'mode-kanban'],
  USER_GROUPED_BAR_CHART: ['userGroupedBarChart', 'mode-graph-columns'],
  USER_GROUPED_PIE_CHART: ['userGroupedPieChart', 'visualization'],
  USER_RESOURCE_PLANNING: ['userResourcePlanning', 'resource5-o'],
} as const satisfies Record<NavigationUserView, readonly [string, string]>;

/** The views over many lists that the edition links in its navigation. A view that no lazy module draws has no link. */
export const getEditionUserViews = (appConfig: AppConfig) =>
  appConfig
    .get('navigationUserViews')
    .filter((viewType) => lazyModules.some(({ viewTypes }) => viewTypes?.includes(viewType)))
    .map((viewType) => {
      const [state, icon] = links[viewType];
      return { viewType, state, name: `USER_VIEW_NAMES.${viewType}`, iconClassNames: `tvi tvi-${icon}` };
    });
