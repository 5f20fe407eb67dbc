import { labelled } from '../../binding/utils/labelled';
import type { Injector } from '../../framework/injectables';
import type { List, ListElement } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { isTaskDone } from '../../shared/utils/entries/tasks';
import { unescapeHtml } from '../../shared/utils/html';
import type { PdfRow } from '../../workspaces/contracts';
import type { EntryRow } from '../lists/rows';

/** Returns the data of each row for the PDF of grouped entries. `shown` contains each list with the fields to print. */
export function toPdfRows(
  $injector: Injector,
  rows: readonly EntryRow[],
  shown: { list: List; listElements: readonly ListElement[] }[],
): PdfRow[] {
  const ecMap = $injector.get('TavrinStore').getEcMap();
  const templates = $injector.get('ElementsTextTemplates');
  const lists = new Map(
    shown.map(({ list, listElements }) => [
      list.id,
      {
        taskData: $injector.get('utils').getTaskData({ list, listElements, elementcategories: Object.values(ecMap) }),
        fields: listElements.filter(({ isPrimary, elementcategory }) => !isPrimary && !ecMap[elementcategory]?.isStatic),
      },
    ]),
  );
  return rows.map(({ title, listEntry }) => {
    if (!listEntry) return { groupTitle: title ?? '' };
    const { taskData, fields = [] } = lists.get(listEntry.listId) ?? {};
    return {
      title: unescapeHtml(listEntry.displayString ?? ''),
      isDone: taskData ? isTaskDone(listEntry, taskData) : undefined,
      fieldLines: fields.flatMap((element) => {
        const text = templates[getElementCategoryName(element, ecMap)]?.({ element, listEntry, options: {} });
        return text ? labelled(element.name, text) : [];
      }),
    };
  });
}
