import { listViewModi } from '../../shared/constants/views';
import type { AppType, ElementCategory, ElementCategoryName, ListElement, ViewType } from '../../shared/records';

interface ViewComponent {
  component: string;
  needs?: readonly ElementCategoryName[];
}

const { KANBAN, CALENDAR, TABLE, MINDMAP, MINDMAP_V2, HIERARCHY, OUTLINE, WIKI, FORM, GANTT, FILES, BADGE, GRAPH } = listViewModi;

/** The component of each view type, and the types of fields that it requires. All other view types are shown as a list. */
const components: Partial<Record<ViewType, ViewComponent>> = {
  [KANBAN]: { component: 'tavrin-kanban-view', needs: ['Categories'] },
  [CALENDAR]: { component: 'tavrin-calendar-view', needs: ['Date'] },
  [TABLE]: { component: 'tavrin-table-view' },
  [MINDMAP]: { component: 'tavrin-mindmap-view', needs: ['Hierarchy'] },
  [MINDMAP_V2]: { component: 'tavrin-mindmap-view-v2', needs: ['Subentries'] },
  [HIERARCHY]: { component: 'tavrin-hierarchy-view', needs: ['Subentries'] },
  [OUTLINE]: { component: 'tavrin-outline-view', needs: ['Subentries'] },
  [WIKI]: { component: 'tavrin-wiki-view', needs: ['Textfield'] },
  [FORM]: { component: 'tavrin-form-view' },
  [GANTT]: { component: 'tavrin-gantt-view', needs: ['Subentries', 'Date', 'Dependencies'] },
  [FILES]: { component: 'tavrin-files-view' },
  [BADGE]: { component: 'tavrin-badge-view' },
  [GRAPH]: { component: 'tavrin-graph-view' },
};

interface Options {
  viewType: ViewType;
  listElements: readonly ListElement[];
  elementcategories: readonly ElementCategory[];
  appType: AppType;
}

/** Returns the component that draws the view, and the types of required fields that the list lacks. */
export function findViewComponent({ viewType, listElements, elementcategories, appType }: Options): {
  component: string;
  missingElementcategories: ElementCategory[];
} {
  const { component, needs = [] } = components[viewType] ?? { component: 'tavrin-list-view' };
  const categoryOf = (name: ElementCategoryName) => elementcategories.find((category) => category.name === name);
  const hasField = (name: ElementCategoryName, isCounted: (element: ListElement) => boolean = () => true) =>
    listElements.some((element) => element.elementcategory === categoryOf(name)?.id && isCounted(element));

  const isThere = (name: ElementCategoryName) => {
    // wikis store the text of their pages in a second text field
    if (viewType === WIKI) return hasField(name, ({ isPrimary }) => !isPrimary);
    // boards can also have a column per person
    return hasField(name) || (viewType === KANBAN && hasField('Persons'));
  };
  const missingElementcategories = needs.flatMap((name) => (isThere(name) ? [] : (categoryOf(name) ?? [])));
  if (missingElementcategories.length > 0) return { component: 'tavrin-view-required-elements', missingElementcategories };

  const isOutlineElsewhere = viewType === OUTLINE && appType !== 'quillory';
  return { component: isOutlineElsewhere ? 'tavrin-outline-view-not-supported' : component, missingElementcategories };
}
