/*
 * Tells whether a view relies on a given field. Settings that hold the field's short id are
 * compared first, and a match settles it for any view type listed there. Otherwise the view type
 * decides which evidence counts: the field's own configuration, its category or the controls of a
 * form.
 */
import { TavrinControlsShared } from '../../constants';
import type { ElementCategoryName, ListElement, View } from '../../records';

const { viewTypes } = TavrinControlsShared;

/** Settings that refer to a field by its short id. */
const settingsByViewType: Record<number, string[]> = {
  [viewTypes.KANBAN]: ['sortByX', 'sortByY', 'aggregateBy'],
  [viewTypes.CALENDAR]: ['start'],
  [viewTypes.HIERARCHY]: ['subentriesElementShortId'],
  [viewTypes.GANTT]: ['workloadElementShortId', 'dateElementShortId', 'secondaryDateElementShortId', 'assignmentsElementShortId'],
  [viewTypes.WIKI]: ['textElementShortId', 'groupByElementShortId'],
};

export function dependsOnElement(
  view: Pick<View, 'type' | 'settings'>,
  element: Pick<ListElement, 'id' | 'shortId' | 'uuid'>,
  categoryName?: ElementCategoryName,
): boolean {
  const settings: Record<string, unknown> = view.settings ?? {};
  if (settingsByViewType[view.type]?.some((key) => settings[key] === element.shortId)) return true;
  const isHidden = (settings[element.uuid] as { isHidden?: boolean } | undefined)?.isHidden;
  switch (view.type) {
    // Fields without a configuration count here, since only an explicit true hides them.
    case viewTypes.TABLE:
      return isHidden !== true;
    // The reverse of tables: undefined is not enough, isHidden has to be false.
    case viewTypes.GANTT:
      return isHidden === false;
    case viewTypes.MINDMAP:
    case viewTypes.MINDMAP_V2:
    case viewTypes.OUTLINE:
      return categoryName === 'Subentries';
    // Controls refer to fields by id, not by short id or uuid.
    case viewTypes.FORM: {
      const pages = (settings.pages ?? []) as { controls?: { elementId?: number }[] }[];
      return pages.some(({ controls }) => controls?.some(({ elementId }) => elementId === element.id));
    }
    default:
      return false;
  }
}
