import { lazyModules } from '../../../framework/lazyModules';
import type { AppConfig, NavigationUserView } from '../../contracts';

/** The state that opens the user's preferred view of each type, and the icon of its link. */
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

/** Returns the views over many lists to which the edition's navigation links. Views without a lazy module are left out. */
export const getEditionUserViews = (appConfig: AppConfig) =>
  appConfig
    .get('navigationUserViews')
    .filter((viewType) => lazyModules.some(({ viewTypes }) => viewTypes?.includes(viewType)))
    .map((viewType) => {
      const [state, icon] = links[viewType];
      return { viewType, state, name: `USER_VIEW_NAMES.${viewType}`, iconClassNames: `tvi tvi-${icon}` };
    });
