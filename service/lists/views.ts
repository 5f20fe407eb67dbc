import { isEmpty } from 'lodash-es';
import { CODES, type List, type View, type ViewType } from '../../src/shared/records';
import { type Grant, grantOf, type Holder } from '../access/rights';
import { bySortOrder } from '../db/sortOrder';
import { lists, views } from '../db/tables';
import { caller } from '../http/caller';
import { failure } from '../http/errors';
import { type DefaultName, defaultName } from './defaultNames';
import { categoryOf, elementsOf } from './elements';
import { formsOf } from './publishedForms';

/** Returns a user's views across lists, which nobody else can see. */
export const viewsOfUser = (userId: number, { withRemoved = false } = {}) =>
  views.where({ userId, listId: null, workspaceId: null, ...(withRemoved ? {} : { deprecated_at: null }) }).sort(bySortOrder);

type Place = { listId: number } | { workspaceId: number };

/**
 * Whether somebody may see a view. Private ones are visible only to their owner. Users who may add entries but not read them see the
 * list's forms, if there are any.
 */
export function isSeenBy(holder: Holder, view: View): boolean {
  const isOwn = view.userId != null && view.userId === holder.userId;
  if (!view.isPublic && !isOwn) return false;
  const list = view.type === CODES.viewTypes.FORM ? undefined : lists.get(view.listId);
  const grant = list && grantOf(holder, 'list', list.id);
  return !grant || !formOfSubmitter(list, grant);
}

/** Returns the views of a list or workspace that the caller may see, in their order. */
export const visibleViews = (place: Place, { withRemoved = false } = {}) =>
  views
    .where(withRemoved ? place : { ...place, deprecated_at: null })
    .filter((view) => isSeenBy(caller().holder, view))
    .sort(bySortOrder);

/** Returns the form for users who may add entries but not read them. Null if the list has none, or if the role may read entries. */
export function formOfSubmitter(list: List, { permissions }: Pick<Grant, 'permissions'>): View | null {
  if (permissions.includes('getListEntries')) return null;
  const forms = formsOf(list.id);
  return forms.find(({ uuid }) => uuid === list.settings.createEntriesUsingFormViewUUID) ?? forms.sort(bySortOrder)[0] ?? null;
}

/**
 * The list as its holder sees it: clients then open that form wherever they offer a new entry. Visitors of a form need nothing else of the
 * description and the settings.
 */
export function withFormOfSubmitter(list: List, holder: Holder): List {
  const grant = grantOf(holder, 'list', list.id);
  const form = grant && formOfSubmitter(list, grant);
  if (!form) return list;
  const own = { createEntriesUsingFormViewUUID: form.uuid };
  return grant.isPublic ? { ...list, description: null, settings: own } : { ...list, settings: { ...list.settings, ...own } };
}

/** Default names of views. */
const names: Partial<Record<ViewType, DefaultName>> = {
  [CODES.viewTypes.TABLE]: 'Table',
  [CODES.viewTypes.GRAPH]: 'Chart',
  [CODES.viewTypes.CALENDAR]: 'Calendar',
  [CODES.viewTypes.KANBAN]: 'Board',
  [CODES.viewTypes.LIST]: 'List',
  [CODES.viewTypes.MINDMAP]: 'Mind map',
  [CODES.viewTypes.MINDMAP_V2]: 'Mind map',
  [CODES.viewTypes.HIERARCHY]: 'Hierarchy',
  [CODES.viewTypes.GANTT]: 'Timeline',
  [CODES.viewTypes.WIKI]: 'Pages',
  [CODES.viewTypes.OUTLINE]: 'Outline',
  [CODES.viewTypes.FORM]: 'Form',
  [CODES.viewTypes.USER_WIDGETS]: 'Dashboard',
  [CODES.viewTypes.USER_GROUPED_BAR_CHART]: 'Bar chart',
  [CODES.viewTypes.USER_GROUPED_PIE_CHART]: 'Pie chart',
  [CODES.viewTypes.USER_RESOURCE_PLANNING]: 'Resource planning',
  [CODES.viewTypes.FILES]: 'Files',
  [CODES.viewTypes.USER_CALENDAR]: 'Calendar',
  [CODES.viewTypes.USER_TAGS]: 'Tags',
  [CODES.viewTypes.USER_ASSIGNMENTS]: 'Assigned to me',
  [CODES.viewTypes.USER_FILES]: 'Files',
  [CODES.viewTypes.USER_TODAY]: 'Today',
  [CODES.viewTypes.USER_AGENDA]: 'Agenda',
  [CODES.viewTypes.USER_ALL]: 'All',
  [CODES.viewTypes.USER_DONE]: 'Done',
  [CODES.viewTypes.USER_KANBAN]: 'Board',
};

/** Hides the system fields. They are the oldest, so their six columns would come before all fields of the user. */
const hideSystemFields = (listId: number) =>
  Object.fromEntries(elementsOf(listId).flatMap((element) => (categoryOf(element).isStatic ? [[element.uuid, { isHidden: true }]] : [])));

/** Creates a view at the end of those of a list, a workspace or a user. */
export function makeView(owner: Place | { userId: number }, { uuid, type, name, ...values }: Partial<View> & Pick<View, 'type'>): View {
  const siblings = 'userId' in owner ? viewsOfUser(owner.userId) : views.where(owner);
  const last = Math.max(-1, ...siblings.map(({ sortOrder }) => sortOrder));
  return views.insert({
    ...(uuid ? { uuid } : {}),
    listId: null,
    workspaceId: null,
    userId: caller().user?.id ?? null,
    description: null,
    isPublic: true,
    settings: {},
    ...values,
    ...(type === CODES.viewTypes.TABLE && 'listId' in owner && isEmpty(values.settings) && { settings: hideSystemFields(owner.listId) }),
    type,
    name: name ?? defaultName(names[type] ?? 'View'),
    sortOrder: last + 1,
    ...owner,
  });
}

/** Moves a view after another one, or to the start, and renumbers all of them. */
export function sortViews(all: readonly View[], moved: View, anchor: View | null): void {
  if (anchor && !all.some(({ id }) => id === anchor.id)) throw failure('NOT_FOUND');
  const order = all.filter(({ id }) => id !== moved.id);
  order.splice(anchor ? order.findIndex(({ id }) => id === anchor.id) + 1 : 0, 0, moved);
  order.forEach((view, sortOrder) => {
    if (view.sortOrder !== sortOrder) views.update(view.id, { sortOrder });
  });
}
