import { randomUUID } from 'node:crypto';
import { CODES, type Json, type Workspace } from '../src/shared/records';
import { grantOf } from './access/rights';
import type { StoredUser } from './db/tables';
import { makeEntries } from './entries/changes';
import { found } from './http/errors';
import { makeElement } from './lists/elementChanges';
import { categoryIdOf, elements, elementsOf } from './lists/elements';
import { makeList } from './lists/lists';
import { makeView } from './lists/views';

type Idea = [title: string, x: number, y: number, color: string, children?: Idea[]];

const [teal, clay, iris] = ['#1f7a8c', '#a85a28', '#5f63c4'];
const music: Idea[] = [
  ['Shanty choir', 260, -50, teal],
  ['Ring the fog bell', 260, 50, teal],
];
const branches: Idea[] = [
  ['Music', 280, -140, teal, music],
  ['Food and drink', 280, 130, clay, [['Fish soup', 260, 0, clay]]],
  ['Guests', -300, -60, iris, [['The lenders', -260, 60, iris]]],
];

/** A mind map of the older kind, which the client can show, edit and migrate, but no longer create. */
export function seedLegacyMindMap(workspace: Workspace, owner: StoredUser) {
  const list = makeList(workspace, { name: 'Opening night' });
  const field = makeElement(list, { name: 'Map', elementcategory: categoryIdOf('Hierarchy') });
  const titleKey = `${found(elementsOf(list.id).find(({ isPrimary }) => isPrimary)).uuid}_text`;
  const grant = found(grantOf({ userId: owner.id }, 'list', list.id));
  const addEntry = (title: string) => makeEntries(list, grant, [{ uuid: randomUUID(), [titleKey]: title }])[0].uuid;
  const nodeIdToEntryUuidMap: Record<string, string> = {};

  function makeNode([caption, x, y, branchColor, ideas = []]: Idea, parentId: string | null): Json {
    const id = randomUUID();
    nodeIdToEntryUuidMap[id] = addEntry(caption);
    const font = { style: 'normal', weight: 'normal', decoration: 'none', size: 15, color: '#000000' };
    const children = ideas.map((idea) => makeNode(idea, id));
    return { id, parentId, text: { caption, font }, offset: { x, y }, foldChildren: false, branchColor, children };
  }
  const mindmapDocument = {
    id: randomUUID(),
    title: list.name,
    mindmap: { root: makeNode([list.name, 0, 0, '#000000', branches], null) },
    dates: { created: Date.now() },
    dimensions: { x: 4000, y: 2000 },
    autosave: false,
  };
  for (const title of ['A speech by the mayor', 'Lanterns on the quay']) addEntry(title);
  elements.update(field.id, { elementData: { ...field.elementData, mindmapData: { mindmapDocument, nodeIdToEntryUuidMap } } });
  makeView({ listId: list.id }, { type: CODES.viewTypes.MINDMAP, name: 'Old mind map' });
}
