/*
 * Chooses the icon classes and the icon colour for a view type. Both are plain lookups in constant
 * tables, with a default for types that have no entry, so callers get a string for a view type
 * that is not listed.
 */
import { inject } from '../../../framework/injectables';
import { userAddons } from '../../../shared/constants/addons';
import { userViewModi, viewTypes } from '../../../shared/constants/views';
import type { ViewType } from '../../../shared/records';
import type { Utils } from '../../contracts';
import { membersOfUtils } from '../utilsService';

/**
 * Several types share an icon, for example both calendars. The icons for tags and assignments come
 * from the add-on constants, so a change there shows here too.
 */
const icons: Partial<Record<ViewType, string>> = {
  [viewTypes.GRAPH]: 'tvi tvi-mode-graph',
  [viewTypes.CALENDAR]: 'tvi tvi-mode-calendar-number',
  [viewTypes.KANBAN]: 'tvi tvi-mode-kanban',
  [viewTypes.LIST]: 'tvi tvi-mode-list',
  [viewTypes.MINDMAP]: 'tvi tvi-mode-mindmap',
  [viewTypes.USER_CALENDAR]: 'tvi tvi-mode-calendar-number',
  [viewTypes.USER_TAGS]: userAddons.USER_TAGS.iconClassNames,
  [viewTypes.USER_ASSIGNMENTS]: userAddons.USER_ASSIGNMENTS.iconClassNames,
  [viewTypes.HIERARCHY]: 'tvi tvi-subitems',
  [viewTypes.MINDMAP_V2]: 'tvi tvi-mode-mindmap',
  [viewTypes.GANTT]: 'tvi tvi-mode-gantt',
  [viewTypes.WIKI]: 'tvi tvi-documentation',
  [viewTypes.USER_AGENDA]: 'tvi tvi-week',
  [viewTypes.USER_TODAY]: 'tvi tvi-today',
  [viewTypes.USER_ALL]: 'tvi tvi-bulk',
  [viewTypes.USER_DONE]: 'tvi tvi-check',
  [viewTypes.OUTLINE]: 'tvi tvi-subitems',
  [viewTypes.USER_KANBAN]: 'tvi tvi-mode-kanban',
  [viewTypes.USER_RESOURCE_PLANNING]: 'tvi tvi-resource5-o',
  [viewTypes.USER_GROUPED_BAR_CHART]: 'tvi tvi-mode-graph-columns',
  [viewTypes.USER_GROUPED_PIE_CHART]: 'tvi tvi-visualization',
  [viewTypes.FORM]: 'tvi tvi-checklist',
  [viewTypes.USER_FILES]: 'tvi tvi-attachment',
  [viewTypes.FILES]: 'tvi tvi-attachment',
  [viewTypes.USER_WIDGETS]: 'tvi tvi-mode_widgets',
};

/**
 * The keys come from userViewModi while the lookup uses a view type, so a colour is found only
 * where the two constants have the same value.
 */
const colors: Partial<Record<ViewType, string>> = {
  [userViewModi.USER_CALENDAR]: 'red',
  [userViewModi.USER_TAGS]: 'orange',
  [userViewModi.USER_ASSIGNMENTS]: 'purple',
  [userViewModi.USER_TODAY]: 'green',
  [userViewModi.USER_AGENDA]: 'orange',
  [userViewModi.USER_DONE]: '#737273',
  [userViewModi.USER_ALL]: '#9b5c1c',
};

membersOfUtils.push(
  inject(
    [],
    () =>
      ({
        // A new view type shows the table icon until it gets an entry above.
        getIconClassNamesForViewType: (viewType) => icons[viewType] ?? 'tvi tvi-mode-table',
        // The default applies only to missing entries.
        getIconColorForViewType: (viewType) => colors[viewType] ?? '#007aff',
      }) satisfies Partial<Utils>,
  ),
);
