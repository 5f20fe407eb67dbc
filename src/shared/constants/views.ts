import { CODES, type ViewType } from '../records';

/** The values of `type` in a view. */
export const viewTypes = CODES.viewTypes;

const { TABLE, GRAPH, CALENDAR, KANBAN, BADGE, LIST, MINDMAP, HIERARCHY, MINDMAP_V2, GANTT, WIKI, OUTLINE, FORM, FILES } = viewTypes;

/** Views of one list. */
export const listViewModi = {
  TABLE,
  GRAPH,
  CALENDAR,
  KANBAN,
  BADGE,
  LIST,
  MINDMAP,
  HIERARCHY,
  MINDMAP_V2,
  GANTT,
  WIKI,
  OUTLINE,
  FORM,
  FILES,
};

const {
  USER_CALENDAR,
  USER_TAGS,
  USER_ASSIGNMENTS,
  USER_AGENDA,
  USER_TODAY,
  USER_ALL,
  USER_DONE,
  USER_KANBAN,
  USER_RESOURCE_PLANNING,
  USER_GROUPED_BAR_CHART,
  USER_GROUPED_PIE_CHART,
  USER_FILES,
  USER_WIDGETS,
} = viewTypes;

/** Views over many lists. */
export const userViewModi = {
  USER_CALENDAR,
  USER_TAGS,
  USER_ASSIGNMENTS,
  USER_AGENDA,
  USER_TODAY,
  USER_ALL,
  USER_DONE,
  USER_KANBAN,
  USER_RESOURCE_PLANNING,
  USER_GROUPED_BAR_CHART,
  USER_GROUPED_PIE_CHART,
  USER_FILES,
  USER_WIDGETS,
};

/** The views that are available on phones and tablets. */
export const mobileViewTypes: readonly ViewType[] = Object.values(viewTypes);
