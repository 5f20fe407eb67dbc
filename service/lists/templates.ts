import type { Gallery, GalleryCategory, GalleryTemplate, List, ListEntry, Uuid, Workspace } from '../../src/shared/records';
import { entryValueKey } from '../../src/shared/utils/entries/entryValue';
import { grantOf, isTemplate } from '../access/rights';
import { publishList } from '../access/sharing';
import { createUser } from '../auth/accounts';
import { table } from '../db/database';
import { lists, type StoredUser, templates, workspaces } from '../db/tables';
import { makeEntries } from '../entries/changes';
import { storeFile } from '../files/files';
import { seenBy } from '../http/caller';
import { found } from '../http/errors';
import { elementsOf } from './elements';
import { makeList } from './lists';
import { makeWorkspace } from './workspaces';

/** Templates for new lists and workspaces: public lists that everybody may view and copy. */

interface StoredCategory {
  id: number;
  uuid: Uuid;
  title: string;
  /** The picture, and the list that holds it. */
  fileId: number;
  listId: number;
}

const categories = table<StoredCategory>('templateCategories', { columns: ['uuid'] });

/** The list of that id if it is a template, or one of a workspace that is. */
export function findTemplateList(allId: string): List | undefined {
  const list = lists.find(allId);
  return list && isTemplate(list) && !list.deprecated_at ? list : undefined;
}

export function findTemplateWorkspace(allId: string): Omit<Workspace, 'lists'> | undefined {
  const workspace = workspaces.find(allId);
  return workspace && templates.first({ workspaceId: workspace.id }) ? workspace : undefined;
}

export function readGallery(): Gallery {
  const [all, groups] = [templates.where({}), categories.where({})];
  return {
    templates: all.map(({ id, uuid, name, description, categoryIds, listId, workspaceId }): GalleryTemplate => {
      const list = lists.get(listId);
      return {
        ...{ id, uuid, name, description },
        categoryUUIDReferences: groups.filter((group) => categoryIds.includes(group.id)).map((group) => group.uuid),
        listToClone: list ? { id: list.id, shortId: list.shortId, name: list.name } : null,
        workspaceToClone: workspaceId ? { id: workspaceId } : null,
      };
    }),
    categoryDetails: groups.map(
      ({ id, uuid, title, fileId, listId }): GalleryCategory => ({
        ...{ id, uuid, title, listId },
        icon: [fileId],
        templateUUIDReferences: all.filter(({ categoryIds }) => categoryIds.includes(id)).map((template) => template.uuid),
      }),
    ),
    templateErrors: [],
  };
}

/* ------------------------------------------------------------ initial templates */

interface ListSeed {
  name: string;
  /** The fields after the title: names with types, followed by options. */
  fields: [name: string, category: 'Date' | 'Persons' | 'Checkbox' | 'Number' | 'Textfield' | 'Categories', ...options: string[]][];
  /** A title, and the option that is chosen. */
  entries: [title: string, option?: string][];
}

const categoryIds = { Textfield: 1, Number: 2, Date: 4, Checkbox: 5, Categories: 6, Persons: 14 };

const project: ListSeed = {
  name: 'Project plan',
  fields: [
    ['Stage', 'Categories', 'Planned', 'In progress', 'Finished'],
    ['Due', 'Date'],
    ['Responsible', 'Persons'],
  ],
  entries: [
    ['Agree on the goal', 'Finished'],
    ['Share out the work', 'In progress'],
    ['Show the first result', 'Planned'],
  ],
};
const packing: ListSeed = {
  name: 'Packing list',
  fields: [
    ['Where', 'Categories', 'Suitcase', 'Hand luggage'],
    ['Packed', 'Checkbox'],
  ],
  entries: [
    ['Passport', 'Hand luggage'],
    ['Charger', 'Hand luggage'],
    ['Rain jacket', 'Suitcase'],
  ],
};
const guests: ListSeed = {
  name: 'Guests',
  fields: [
    ['Answer', 'Categories', 'Invited', 'Comes', 'Cannot come'],
    ['Brings along', 'Number'],
  ],
  entries: [['A first guest', 'Invited']],
};
const programme: ListSeed = {
  name: 'Programme',
  fields: [
    ['Begins', 'Date'],
    ['Place', 'Textfield'],
  ],
  entries: [['Welcome'], ['Dinner'], ['Music']],
};

function seedList(owner: StoredUser, workspace: Omit<Workspace, 'lists'>, { fields, entries, ...values }: ListSeed): List {
  const list = makeList(workspace, values, [
    { name: 'Title', elementcategory: categoryIds.Textfield },
    ...fields.map(([name, category, ...options]) => ({
      name,
      elementcategory: categoryIds[category],
      ...(options.length ? { elementData: { predefinedCategories: options.map((option) => ({ name: option })) } } : {}),
    })),
  ]);
  const elements = elementsOf(list.id);
  const title = found(elements.find(({ isPrimary }) => isPrimary));
  const choice = elements.find(({ elementcategory }) => elementcategory === categoryIds.Categories);
  const given = entries.map(([text, option]) => {
    const chosen = choice?.elementData.predefinedCategories?.find(({ name }) => name === option);
    return {
      [entryValueKey(title, 'text')]: text,
      ...(chosen ? { [entryValueKey(choice!, 'categories')]: [chosen.id] } : {}),
    } as Partial<ListEntry>;
  });
  makeEntries(list, found(grantOf({ userId: owner.id }, 'list', list.id)), given);
  return publishList(list, 'readOnlyListUser');
}

/** A sheet with some lines, as the sign of a category. */
const picture = (ground: string, ink: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="640" height="360" viewBox="0 0 640 360"><rect width="640" height="360" fill="${ground}"/><rect x="210" y="60" width="220" height="240" rx="16" fill="#fff"/><path d="M246 120h148M246 170h148M246 220h92" stroke="${ink}" stroke-width="14" stroke-linecap="round"/></svg>`;

export function seedTemplates(): void {
  if (categories.value<number>('count(*)', 'true')) return;
  // it has no password: nobody signs in as the one who owns them
  const owner = createUser({ fullname: 'Tavrin' });
  seenBy(owner, () => {
    const newWorkspace = (name: string) => makeWorkspace(owner, { name, organizationId: owner.organizationId });
    const [single, party] = [newWorkspace('Templates'), newWorkspace('Party')];
    const [work, home] = [seedList(owner, single, project), seedList(owner, single, packing)];
    for (const seed of [guests, programme]) seedList(owner, party, seed);

    const newCategory = (title: string, { id: listId }: List, ground: string, ink: string) => {
      const file = storeFile({ name: `${title}.svg`, type: 'image/svg+xml', bytes: Buffer.from(picture(ground, ink)) }, { listId });
      return categories.insert({ title, fileId: file.id, listId }).id;
    };
    const [atWork, atHome] = [newCategory('At work', work, '#dfe8f1', '#4972c0'), newCategory('At home', home, '#e3eee6', '#21807b')];
    const offer = (name: string, description: string, categoryIds: number[], source: { listId: number } | { workspaceId: number }) =>
      templates.insert({ name, description, categoryIds, listId: null, workspaceId: null, ...source });
    offer('Project plan', 'Who does what by when, and how far along it is.', [atWork], { listId: work.id });
    offer('Packing list', 'Everything that should come along on the trip.', [atHome], { listId: home.id });
    offer('Party', 'Two lists for a celebration: the guests and the programme.', [atWork, atHome], { workspaceId: party.id });
  });
}
