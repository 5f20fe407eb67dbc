import { omit } from 'lodash-es';
import {
  CODES,
  type Json,
  type List,
  type ListElement,
  type Uuid,
  type Workspace,
  type WorkspaceWithLists,
} from '../../src/shared/records';
import { entryValueKey, getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { separatePlaces } from '../../src/shared/utils/entries/manualOrder';
import { demand, grantOf } from '../access/rights';
import { type StoredUser, workspaces } from '../db/tables';
import { type GivenEntry, makeEntries } from '../entries/changes';
import { mirrorReferences } from '../entries/references';
import { visibleOf } from '../entries/responses';
import { entriesOf, writeEntry } from '../entries/store';
import { arrangeTrees } from '../entries/trees';
import { backgrounds } from '../files/backgrounds';
import { copyFile, files } from '../files/files';
import { caller } from '../http/caller';
import { found } from '../http/errors';
import type { NewElement } from './elementChanges';
import { categoryOf, elements, elementsOf, isOfCategory, visibleElements } from './elements';
import { filters } from './filters';
import { changeList, makeList } from './lists';
import { makeView, views, visibleViews } from './views';
import { makeWorkspace, visibleLists } from './workspaces';

/** Maps identifiers in the original list to those in the copy. */
interface Replacements {
  elements: Map<number, number>;
  options: Map<number, number>;
  /** Uuids and short ids. */
  texts: Map<string, string>;
}

const uuids = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/gi;

/** Replaces the ids of fields, options and entries anywhere in settings. The key of a number tells which kind of id it is. */
function translate<Value>(value: Value, replacements: Replacements, key = ''): Value {
  const { elements, options, texts } = replacements;
  const inText = (text: string) => texts.get(text) ?? text.replace(uuids, (uuid) => texts.get(uuid) ?? uuid);
  const work = (inner: unknown, key: string): unknown => {
    if (typeof inner === 'string') return inText(inner);
    if (typeof inner === 'number') {
      if (/categor/i.test(key)) return options.get(inner) ?? inner;
      return /element/i.test(key) ? (elements.get(inner) ?? inner) : inner;
    }
    if (Array.isArray(inner)) return inner.map((item) => work(item, key));
    if (typeof inner !== 'object' || inner === null) return inner;
    return Object.fromEntries(Object.entries(inner).map(([name, member]) => [inText(name), work(member, name)]));
  };
  return work(value, key) as Value;
}

/** Returns the values to create a copy of a field with, including its options. */
function prototypeOf(element: ListElement, texts: Map<string, string>): NewElement {
  const { uuid, name, description, elementcategory, isPrimary, businessData, elementData, resourceTags } = element;
  const options = elementData.predefinedCategories;
  const renew = (former: Uuid) => {
    texts.set(former, crypto.randomUUID());
    return texts.get(former)!;
  };
  const predefinedCategories = options?.map(({ uuid, name, colorHex, deprecated_at, resourceTags }) => ({
    ...{ uuid: renew(uuid), name, colorHex, deprecated_at, resourceTags },
  }));
  const chosen = (businessData.categories ?? []) as number[];
  const categories = chosen.flatMap((id) => texts.get(options?.find((option) => option.id === id)?.uuid ?? '') ?? []);
  return {
    ...{ uuid: renew(uuid), name, description, elementcategory, isPrimary, resourceTags },
    businessData: options ? { ...omit(businessData, 'categories_sort'), categories } : businessData,
    elementData: {
      ...omit(elementData, 'mindmapData'),
      ...(predefinedCategories ? { predefinedCategories } : {}),
      // a list may refer to itself
      ...(elementData.childListUUID ? { childListUUID: texts.get(elementData.childListUUID) ?? elementData.childListUUID } : {}),
    },
  };
}

/** Copies the live entries that the caller may see, with their files. */
function copyEntriesOf(list: List, copy: List, pairs: readonly [ListElement, ListElement][], replacements: Replacements): void {
  const grant = found(grantOf(caller().holder, 'list', copy.id));
  const entries = visibleOf(
    list.id,
    [...entriesOf(list.id).values()].filter(({ deprecated_at }) => !deprecated_at),
  );
  for (const { uuid } of entries) replacements.texts.set(uuid, crypto.randomUUID());

  // entries that refer to each other have to exist first
  const isInner = ([from]: [ListElement, ListElement]) =>
    isOfCategory('Subentries', 'Dependencies')(from) || from.elementData.childList?.id === list.id;
  // entries with equal places are ordered by uuid, and the copies get new ones
  const places = separatePlaces(entries);
  const given = entries.map((entry): GivenEntry => {
    const values: Record<string, unknown> = {};
    for (const pair of pairs) {
      const [from, to] = pair;
      if (isInner(pair)) continue;
      for (const suffix of Object.keys(categoryOf(from).businessDataDefinition)) {
        const value = entry[`${from.uuid}_${suffix}`];
        const key = `${to.uuid}_${suffix}`;
        if (suffix === 'categories') values[key] = ((value ?? []) as number[]).flatMap((id) => replacements.options.get(id) ?? []);
        else if (suffix === 'files') {
          const place = { listId: copy.id, elementId: to.id, userId: caller().user?.id ?? null };
          values[key] = files.where({ id: (value ?? []) as number[] }).map((file) => copyFile(file, place).id);
        } else if (value !== undefined) values[key] = value;
      }
    }
    return { ...values, uuid: replacements.texts.get(entry.uuid), sortOrder: places.get(entry), checklists: entry.checklists };
  });
  const made = makeEntries(copy, grant, given, { keepPlaces: true, activity: { type: CODES.activityTypes.COPIED_AT } });

  entries.forEach((entry, index) => {
    const links: Record<string, unknown> = {};
    for (const [from, to] of pairs.filter(isInner)) {
      const targets = (getEntryValue(entry, from, 'references') ?? []).flatMap((uuid) => replacements.texts.get(uuid) ?? []);
      if (targets.length) links[entryValueKey(to, 'references')] = targets;
      for (const suffix of ['tags', 'connected', 'milestone']) {
        const value = entry[`${from.uuid}_${suffix}`];
        if (value) links[`${to.uuid}_${suffix}`] = translate(value, replacements);
      }
    }
    const before = made[index];
    if (Object.keys(links).length) mirrorReferences(writeEntry(before.id, links), before);
  });
  arrangeTrees(copy.id);
}

interface Wanted {
  uuid?: Uuid;
  name?: string;
  cloneEntries?: boolean;
}

/** Copies what the caller can see of a list into a workspace. The copy belongs to the caller. */
export function copyList(list: List, workspace: Omit<Workspace, 'lists'>, { uuid, name, cloneEntries = true }: Wanted): List {
  const texts = new Map<string, string>([[list.uuid, uuid ?? crypto.randomUUID()]]);
  const sources = visibleElements(list.id).filter((element) => !categoryOf(element).isStatic);
  const prototypes = sources.map((element) => prototypeOf(element, texts));
  const { description, itemName, itemNamePlural, iconClassNames, iconColor, iconBackgroundColor, defaultViewModus } = list;
  const values = {
    ...{ description, itemName, itemNamePlural, iconClassNames, iconColor, iconBackgroundColor, defaultViewModus },
    ...{ uuid: texts.get(list.uuid), name: name?.trim() || list.name, resourceTags: list.resourceTags, visibility: list.visibility },
  };
  const copy = makeList(workspace, values, prototypes);
  texts.set(list.shortId, copy.shortId);

  const made = elementsOf(copy.id);
  const pairs = sources.map((from): [ListElement, ListElement] => [from, found(made.find(({ uuid }) => uuid === texts.get(from.uuid)))]);
  const replacements: Replacements = { elements: new Map(), options: new Map(), texts };
  const system = elementsOf(list.id).flatMap((from): [ListElement, ListElement][] => {
    const to = categoryOf(from).isStatic && made.find(({ elementcategory }) => elementcategory === from.elementcategory);
    return to ? [[from, to]] : [];
  });
  for (const [from, to] of [...pairs, ...system]) {
    replacements.elements.set(from.id, to.id);
    texts.set(from.uuid, to.uuid).set(from.shortId, to.shortId);
    for (const option of from.elementData.predefinedCategories ?? []) {
      const own = to.elementData.predefinedCategories?.find(({ uuid }) => uuid === texts.get(option.uuid));
      if (own) replacements.options.set(option.id, own.id);
    }
  }

  if (cloneEntries) copyEntriesOf(list, copy, pairs, replacements);
  for (const [{ elementData }, to] of pairs) {
    const { mindmapData } = elementData;
    if (mindmapData)
      elements.update(to.id, {
        elementData: { ...elements.get(to.id)!.elementData, mindmapData: translate<Json>(mindmapData, replacements) },
      });
  }

  const seenViews = visibleViews({ listId: list.id });
  const [first] = views.where({ listId: copy.id });
  for (const { type, name, description, settings, isPublic } of seenViews) {
    makeView({ listId: copy.id }, { type, name, description, isPublic, settings: translate(settings, replacements) });
  }
  // a list needs a view that everybody sees
  if (seenViews.some(({ isPublic }) => isPublic)) views.remove(first.id);
  const userId = caller().user!.id;
  for (const filter of filters.where({ listId: list.id, deprecated_at: null })) {
    if (!filter.isPublic && filter.userId !== userId) continue;
    const { name, description, isPublic, filterTree } = filter;
    filters.insert({ name, description, isPublic, filterTree: translate(filterTree, replacements), listId: copy.id, userId });
  }

  const picture = (id: number | null) => {
    const file = files.get(id);
    return file ? copyFile(file, { listId: copy.id, userId }).id : null;
  };
  const background = backgrounds.get(list.backgroundId);
  return changeList(copy, {
    imageId: picture(list.imageId),
    coverImageId: picture(list.coverImageId),
    backgroundId: background && !background.listId ? background.id : null,
    // e-mail addresses and calendar URLs stay with the list that they were created for
    settings: translate(omit(list.settings, 'emails', 'iCalLink'), replacements),
  });
}

/** Copies the parts of a workspace that the user can see. The user owns the copy. */
export function copyWorkspace(
  workspace: Omit<Workspace, 'lists'>,
  user: StoredUser,
  { uuid, name }: Pick<Wanted, 'uuid' | 'name'>,
): WorkspaceWithLists {
  const { organizationId } = user;
  if (organizationId) demand('createWorkspaceInOrganization', 'organization', organizationId);
  const { resourceTags } = workspace;
  const made = makeWorkspace(user, { uuid, name: name?.trim() || workspace.name, organizationId, resourceTags });
  const { description, iconClassNames, iconColor, iconBackgroundColor } = workspace;
  const copy = workspaces.update(made.id, { description, iconClassNames, iconColor, iconBackgroundColor });
  for (const list of visibleLists(caller().holder, workspace.id)) copyList(list, copy, {});
  return { ...copy, lists: visibleLists(caller().holder, copy.id) };
}
