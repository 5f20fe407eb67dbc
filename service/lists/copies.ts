import { omit, pick, zip } from 'lodash-es';
import {
  CODES,
  type List,
  type ListElement,
  type ListFilter,
  type Uuid,
  type View,
  type Workspace,
  type WorkspaceWithLists,
} from '../../src/shared/records';
import { separatePlaces } from '../../src/shared/utils/entries/manualOrder';
import { asSeenBy, demand, grantOf, may } from '../access/rights';
import { lists, type StoredUser, views, workspaces } from '../db/tables';
import { makeCopies } from '../entries/bulk';
import { isFile } from '../entries/changes';
import { type FieldPair, filesIn, type IdMapping, makeIdMapping } from '../entries/idMapping';
import { archivedModelsIn, continueRecurrences } from '../entries/recurrence';
import { visibleOf } from '../entries/responses';
import { entriesOf, type StoredEntry, withTotalsAtEnd } from '../entries/store';
import { backgrounds } from '../files/backgrounds';
import { mayReadFile } from '../files/downloads';
import { copyFile, files, type StoredFile } from '../files/files';
import { caller } from '../http/caller';
import { found } from '../http/errors';
import { boardOrders } from './boardOrders';
import type { NewElement } from './elementChanges';
import { categoryOf, elements, elementsOf, isOfCategory, visibleElements } from './elements';
import { filters } from './filters';
import { settingsForCopy } from './formRecipients';
import { settingsFor } from './linkSecrets';
import { changeList, makeList } from './lists';
import { asSetBy } from './ownViewSettings';
import { makeView, visibleViews } from './views';
import { makeWorkspace, visibleLists } from './workspaces';

/** What the caller can see of a list. */
interface Original {
  list: List;
  fields: readonly ListElement[];
  entries: readonly StoredEntry[];
  seenViews: readonly View[];
  seenFilters: readonly ListFilter[];
}

interface Copy extends Original {
  copy: List;
  pairs: readonly FieldPair[];
}

const isPublicOrOwn = ({ isPublic, userId }: ListFilter) => isPublic || userId === caller().user?.id;

function readOriginal(list: List, withEntries: boolean): Original {
  // references to a list that the caller cannot open would later show whatever is published there
  const isKnown = ({ elementData: { childList } }: ListElement) => !childList || grantOf(caller().holder, 'list', childList.id) !== null;
  const live = [...entriesOf(list.id).values()].filter(({ deprecated_at }) => !deprecated_at);
  return {
    list,
    fields: visibleElements(list.id).filter((element) => !categoryOf(element).isStatic && isKnown(element)),
    entries: withEntries ? visibleOf(list.id, [...live, ...archivedModelsIn(list.id)]) : [],
    seenViews: visibleViews({ listId: list.id }).map((view) => asSetBy(caller().holder, view)),
    seenFilters: filters.where({ listId: list.id, deprecated_at: null }).filter(isPublicOrOwn),
  };
}

/* ----------------------------------------------------------------------- fields */

/** Settings that name other fields, lists or entries. They are added once all fields exist. */
const linkingKeys = ['childList', 'childListUUID', 'mirrorElementUUID', 'formula', 'formulaWithIds', 'mindmapData'] as const;

/** Returns the values to create a copy of a field with. Its options get new uuids, by which default values refer to them. */
function prototypeOf({ elementData, businessData, ...element }: ListElement): NewElement {
  const options = elementData.predefinedCategories?.map((option) => ({
    ...pick(option, ['name', 'colorHex', 'deprecated_at', 'resourceTags']),
    uuid: crypto.randomUUID(),
  }));
  const chosen = (businessData.categories ?? []) as number[];
  const categories = chosen.flatMap(
    (id) => options?.[elementData.predefinedCategories!.findIndex((option) => option.id === id)]?.uuid ?? [],
  );
  return {
    ...pick(element, ['name', 'description', 'elementcategory', 'isPrimary', 'resourceTags']),
    businessData: chosen.length ? { ...omit(businessData, 'categories_sort'), categories } : businessData,
    elementData: { ...omit(elementData, linkingKeys), ...(options && { predefinedCategories: options }) },
  };
}

/** Creates the copy of a list with its fields, saved filters and views, but without anything that names other records. */
function makeCopy(original: Original, workspace: Omit<Workspace, 'lists'>, { uuid, name }: Wanted, idMapping: IdMapping): Copy {
  const { list, fields, entries, seenFilters, seenViews } = original;
  const plain = ['itemName', 'itemNamePlural', 'iconClassNames', 'iconColor', 'iconBackgroundColor', 'defaultViewModus'] as const;
  const values = { ...pick(list, [...plain, 'resourceTags', 'visibility']), ...(uuid && { uuid }), name: name?.trim() || list.name };
  const copy = makeList(workspace, values, fields.map(prototypeOf));
  idMapping.add('list', list, copy);

  const made = elementsOf(copy.id);
  const madeFields = made.filter((element) => !categoryOf(element).isStatic);
  const pairs = fields.map((from, index): FieldPair => [from, madeFields[index]]);
  const system = elementsOf(list.id).flatMap((from): FieldPair[] => {
    const to = categoryOf(from).isStatic && made.find(({ elementcategory }) => elementcategory === from.elementcategory);
    return to ? [[from, to]] : [];
  });
  for (const [from, to] of [...pairs, ...system]) {
    idMapping.add('element', from, to);
    const options = to.elementData.predefinedCategories;
    from.elementData.predefinedCategories?.forEach((option, index) => {
      idMapping.add('option', option, options![index]);
    });
  }

  const userId = caller().user!.id;
  for (const filter of seenFilters) {
    const { name, description, isPublic } = filter;
    idMapping.add('filter', filter, filters.insert({ name, description, isPublic, filterTree: {}, listId: copy.id, userId }));
  }
  const [first] = views.where({ listId: copy.id });
  for (const view of seenViews) {
    const { type, name, isPublic } = view;
    idMapping.addNames(view, makeView({ listId: copy.id }, { type, name, isPublic }));
  }
  // a list needs a view that everybody sees
  if (seenViews.some(({ isPublic }) => isPublic)) views.remove(first.id);
  idMapping.addEntries(entries, copy);
  return { ...original, copy, pairs };
}

function linkFields({ pairs }: Copy, { replaceIds, newIdOf, newNameOf }: IdMapping): void {
  for (const [{ description, businessData, elementData }, to] of pairs) {
    const { childList, mirrorElementUUID } = elementData;
    const child = childList && found(lists.get(newIdOf('list', childList.id) ?? childList.id));
    const stored = found(elements.get(to.id));
    elements.update(to.id, {
      description: replaceIds(description),
      businessData: isOfCategory('Categories')(to) ? stored.businessData : replaceIds(businessData),
      elementData: {
        ...stored.elementData,
        ...replaceIds(pick(elementData, ['formula', 'formulaWithIds', 'mindmapData'])),
        // a list that is not copied gets no new field
        ...(child && {
          childList: pick(child, ['id', 'uuid', 'shortId', 'name']),
          childListUUID: child.uuid,
          mirrorElementUUID: mirrorElementUUID && newNameOf(mirrorElementUUID),
        }),
      },
    });
  }
}

/* ---------------------------------------------------------------------- entries */

function copyEntriesOf({ list, entries, copy, pairs }: Copy, idMapping: IdMapping): void {
  const [{ isPublic }, grant] = [list, copy].map(({ id }) => found(grantOf(caller().holder, 'list', id)));
  const made = makeCopies({ list: copy, grant }, entries, pairs, idMapping, {
    // entries with equal places are ordered by uuid, and the copies get new ones
    places: separatePlaces(entries),
    columnsOf: (index) => ({ deprecated_at: entries[index].deprecated_at, deprecated_by: entries[index].deprecated_by }),
    activity: { type: CODES.activityTypes.COPIED_AT },
    // people who have left stay in what they have done
    keeps: (key) => isFile(key) || (!isPublic && key.endsWith('_persons')),
  });
  continueRecurrences(zip(entries, made) as [StoredEntry, StoredEntry][], pairs, idMapping);
}

/* ------------------------------------------------------------------------ lists */

interface Wanted {
  uuid?: Uuid;
  name?: string;
}

function copyPictures(
  { imageId, coverImageId }: Pick<List, 'imageId' | 'coverImageId'>,
  place: Pick<Partial<StoredFile>, 'listId' | 'workspaceId'>,
) {
  const copy = (id: number | null) => {
    const file = files.get(id);
    return file ? copyFile(file, { ...place, userId: caller().user!.id }).id : null;
  };
  return { imageId: copy(imageId), coverImageId: copy(coverImageId) };
}

/** Copies the settings of boards, views, saved filters and the list itself, which can name everything else. */
function copySettings({ list, pairs, copy, seenFilters, seenViews }: Copy, { replaceIds, newIdOf, newNameOf }: IdMapping): List {
  for (const [from, to] of pairs) {
    const { sortedCategoryIds } = boardOrders.first({ elementId: from.id }) ?? {};
    // the columns of a board can also be people
    const key = isOfCategory('Categories')(from) ? 'categories' : '';
    if (sortedCategoryIds) boardOrders.insert({ listId: copy.id, elementId: to.id, sortedCategoryIds: replaceIds(sortedCategoryIds, key) });
  }
  for (const { id, filterTree } of seenFilters) filters.update(found(newIdOf('filter', id)), { filterTree: replaceIds(filterTree) });
  for (const view of seenViews) {
    const { id } = found(views.first({ uuid: newNameOf(view.uuid) }));
    views.update(id, { description: replaceIds(view.description), settings: replaceIds(settingsForCopy(view)) });
  }

  const background = backgrounds.get(list.backgroundId);
  return changeList(copy, {
    description: replaceIds(list.description),
    ...copyPictures(list, { listId: copy.id }),
    backgroundId: background && !background.listId ? background.id : null,
    // e-mail addresses and calendar URLs stay with the list that they were created for
    settings: replaceIds(omit(settingsFor(caller().holder, list, list.settings), 'emails', 'iCalLink')),
  });
}

/** Files go to the copy of their list, also those that only a text names. */
function makeIdMappingOf(originals: readonly Original[]): IdMapping {
  const held = new Set(originals.flatMap(({ entries, fields }) => [...filesIn(entries, fields)]));
  const idMapping: IdMapping = makeIdMapping((file) => {
    const listId = idMapping.newIdOf('list', file.listId);
    if (!listId || !(held.has(file.id) || mayReadFile(file))) return undefined;
    return { listId, elementId: idMapping.newIdOf('element', file.elementId) ?? null, userId: caller().user!.id };
  });
  return idMapping;
}

function copyTogether(originals: readonly Original[], workspace: Omit<Workspace, 'lists'>, idMapping: IdMapping, wanted: Wanted = {}) {
  const copies = originals.map((original) => makeCopy(original, workspace, wanted, idMapping));
  for (const copy of copies) linkFields(copy, idMapping);
  withTotalsAtEnd(() => {
    for (const copy of copies) copyEntriesOf(copy, idMapping);
  });
  return copies.map((copy) => copySettings(copy, idMapping));
}

/**
 * Copies what the caller can see of some lists into a workspace. The copies belong to the caller, and refer to each other as their
 * originals do. Nothing changes in the originals and in the lists that they refer to.
 */
export function copyLists(
  lists: readonly List[],
  workspace: Omit<Workspace, 'lists'>,
  { cloneEntries = true, ...wanted }: Wanted & { cloneEntries?: boolean } = {},
): List[] {
  const originals = lists.map((list) => readOriginal(list, cloneEntries));
  return copyTogether(originals, workspace, makeIdMappingOf(originals), wanted);
}

/** Copies the parts of a workspace that the user can see. The user owns the copy. */
export function copyWorkspace(workspace: Omit<Workspace, 'lists'>, user: StoredUser, { uuid, name }: Wanted): WorkspaceWithLists {
  const { organizationId } = user;
  if (organizationId) demand('createWorkspaceInOrganization', 'organization', organizationId);
  const { holder } = caller();
  const seenViews = may(holder, 'getWorkspaceViews', 'workspace', workspace.id) ? visibleViews({ workspaceId: workspace.id }) : [];
  const seenLists = visibleLists(holder, workspace.id).filter(({ id }) => may(holder, 'getListEntries', 'list', id));
  // long lists are read before anything is written, since other requests are handled meanwhile
  const originals = seenLists.map((list) => readOriginal(list, true));
  const { resourceTags } = workspace;
  const made = makeWorkspace(user, { uuid, name: name?.trim() || workspace.name, organizationId, resourceTags });
  const idMapping = makeIdMappingOf(originals);
  idMapping.add('workspace', workspace, made);
  copyTogether(originals, made, idMapping);
  for (const { type, name, description, isPublic, settings } of seenViews) {
    makeView({ workspaceId: made.id }, { type, name, isPublic, ...idMapping.replaceIds({ description, settings }) });
  }
  const copy = workspaces.update(made.id, {
    ...pick(workspace, ['iconClassNames', 'iconColor', 'iconBackgroundColor']),
    ...copyPictures(workspace, { workspaceId: made.id }),
    description: idMapping.replaceIds(asSeenBy(holder, workspace).description),
  });
  return { ...copy, lists: visibleLists(holder, copy.id) };
}
