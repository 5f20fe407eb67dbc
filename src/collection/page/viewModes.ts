/*
 * Supplies the view types that a user can choose from, with names and descriptions ready for
 * display. A fixed table holds translation ids and picture names, and the registered factory
 * returns a function that turns each row into a finished entry. This happens anew on each call, so
 * translation, theme and supported types are those of that moment.
 */
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { listViewModi } from '../../shared/constants/views';
import type { ViewType } from '../../shared/records';

/**
 * `name` and `description` are translation ids, and `picture` is a file name within the folder of
 * the theme.
 */
interface Mode {
  type: ViewType;
  name: string;
  description: string;
  picture: string;
  /**
   * Can only be given as false, which overrules the configuration. If left out, the configuration
   * decides.
   */
  isSupported?: false;
  /**
   * Handed on unchanged, so callers read undefined, not true, where it is left out.
   */
  showFilter?: false;
}

const { LIST, KANBAN, CALENDAR, TABLE, MINDMAP, HIERARCHY, MINDMAP_V2, GANTT, WIKI, OUTLINE, FORM, FILES } = listViewModi;

/** In the order in which new views are offered. */
const modes: Mode[] = [
  { type: LIST, name: 'VIEW_MODI.LIST', description: 'VIEW_MODE_DESCRIPTIONS.LIST', picture: 'list-view.png' },
  { type: KANBAN, name: 'VIEW_MODI.KANBAN', description: 'VIEW_MODE_DESCRIPTIONS.KANBAN', picture: 'kanban-view.png' },
  { type: CALENDAR, name: 'VIEW_MODI.CALENDAR', description: 'VIEW_MODE_DESCRIPTIONS.CALENDAR', picture: 'calendar-view.png' },
  { type: TABLE, name: 'VIEW_MODI.TABLE', description: 'VIEW_MODE_DESCRIPTIONS.TABLE', picture: 'table-view.png' },
  // older lists can still have this view
  {
    type: MINDMAP,
    name: 'VIEW_MODI.MINDMAP',
    description: 'VIEW_MODE_DESCRIPTIONS.MINDMAP',
    picture: 'mind-map-view.png',
    isSupported: false,
  },
  { type: HIERARCHY, name: 'VIEW_MODI.HIERARCHY', description: 'VIEW_MODE_DESCRIPTIONS.HIERARCHY', picture: 'hierarchy-view.png' },
  { type: MINDMAP_V2, name: 'VIEW_MODI.MINDMAP', description: 'VIEW_MODE_DESCRIPTIONS.MINDMAP', picture: 'mind-map-view.png' },
  { type: GANTT, name: 'VIEW_MODI.GANTT', description: 'VIEW_MODE_DESCRIPTIONS.GANTT', picture: 'gantt-view.png' },
  { type: WIKI, name: 'VIEW_MODI.WIKI', description: 'VIEW_MODE_DESCRIPTIONS.WIKI', picture: 'wiki-view.png' },
  { type: OUTLINE, name: 'VIEW_MODI.OUTLINE', description: 'VIEW_MODI.OUTLINE', picture: 'files-view.png' },
  { type: FORM, name: 'VIEW_MODI.FORM', description: 'VIEW_MODE_DESCRIPTIONS.FORM', picture: 'forms-view.png', showFilter: false },
  { type: FILES, name: 'QUOTAS.FILES', description: 'VIEW_MODE_DESCRIPTIONS.FILES', picture: 'files-view.png', showFilter: false },
];

module('tavrin.viewModi').factory(
  'getTranslatedListViewModes',
  inject(
    ['$translate', 'appConfig', 'BackgroundsService', 'TavrinUrlService', 'utils'],
    ($translate, appConfig, BackgroundsService, TavrinUrlService, utils) => () => {
      // The theme is a folder in the path: on a dark background, the table view gets
      // images/list-views/dark/table-view.png.
      const theme = BackgroundsService.isActiveBackgroundDark() ? 'dark' : 'light';
      // An explicit false survives the `??` below, so MINDMAP stays unsupported whatever the
      // configuration says, while LIST sets nothing and is looked up.
      return modes.map(({ type, name, description, picture, isSupported, ...more }) => ({
        type,
        defaultName: $translate.instant(name),
        description: $translate.instant(description),
        imageSrc: TavrinUrlService.getStaticPath(`images/list-views/${theme}/${picture}`),
        iconClassNames: utils.getIconClassNamesForViewType(type),
        isSupported: isSupported ?? appConfig.get('isListViewTypeSupported')(type),
        ...more,
      }));
    },
  ),
);
