import { randomUUID } from 'node:crypto';
import { type AppType, CODES, type ListElement, type View } from '../src/shared/records';
import { grantOf } from './access/rights';
import { addAccess } from './access/store';
import { makeComment } from './activity/comments';
import type { StoredUser } from './db/tables';
import { seedLegacyMindMap } from './demoMindMap';
import { changeEntry, makeEntries } from './entries/changes';
import { getEntry } from './entries/store';
import { storeFile } from './files/files';
import { seenBy } from './http/caller';
import { found } from './http/errors';
import { makeElement, type NewElement } from './lists/elementChanges';
import { categoryIdOf, elementsOf } from './lists/elements';
import { makeList } from './lists/lists';
import { makeView } from './lists/views';
import { makeWorkspace } from './lists/workspaces';

interface Task {
  title: string;
  stage: 'To do' | 'Doing' | 'Review' | 'Done';
  area: 'Loans' | 'Design' | 'Build' | 'Press';
  /** Days from today, and how many it takes. */
  start: number;
  days: number;
  /** An index into the team. */
  person: number;
  hours: number;
  notes?: string;
  after?: string;
  steps?: Task[];
}

const task = (title: string, stage: Task['stage'], area: Task['area'], start: number, days: number, person: number, more = {}): Task => ({
  ...{ title, stage, area, start, days, person, hours: 4 * days },
  ...more,
});

const plan = [
  task('Objects and loans', 'Doing', 'Loans', -12, 20, 0, {
    notes: 'Forty objects from **six lenders**.\n\n- Every loan needs a signed agreement\n- Paper is lit with at most 50 lux',
    steps: [
      task('Choose the forty objects', 'Done', 'Loans', -12, 5, 0),
      task('Sign the loan agreements', 'Doing', 'Loans', -6, 8, 1, { after: 'Choose the forty objects' }),
      task('Insure the ship models', 'Review', 'Loans', -1, 3, 2),
      task('Book the art transport', 'To do', 'Loans', 3, 4, 1, { after: 'Sign the loan agreements' }),
    ],
  }),
  task('Gallery', 'Doing', 'Build', -8, 24, 3, {
    notes: 'Three rooms: *Departure*, *Open sea* and *Landfall*.',
    steps: [
      task('Draw the floor plan', 'Done', 'Design', -8, 4, 3),
      task('Write the wall texts', 'Doing', 'Design', -3, 7, 0),
      task('Build the showcases', 'Doing', 'Build', -2, 9, 4, { after: 'Draw the floor plan' }),
      task('Set up the lighting', 'To do', 'Build', 8, 3, 4, { after: 'Build the showcases' }),
      task('Install the objects', 'To do', 'Build', 12, 4, 3, { after: 'Book the art transport' }),
    ],
  }),
  task('Publicity', 'Doing', 'Press', -4, 22, 2, {
    notes: 'The poster goes up three weeks before the opening.',
    steps: [
      task('Design the poster', 'Review', 'Design', -4, 5, 3),
      task('Print the catalogue', 'To do', 'Press', 5, 6, 2, { after: 'Write the wall texts' }),
      task('Invite the press', 'To do', 'Press', 1, 2, 2),
      task('Opening night', 'To do', 'Press', 17, 1, 0, { after: 'Install the objects' }),
    ],
  }),
];

const floorPlan = `<svg xmlns="http://www.w3.org/2000/svg" width="640" height="360" viewBox="0 0 640 360"><rect width="640" height="360" fill="#dfe8f1"/><path d="M60 60h520v240H60zM230 60v150M410 300V150" fill="#fff" stroke="#3a6ea5" stroke-width="8"/></svg>`;

/** The project is connected to the editions for tasks and for projects, so that these are not empty. */
const connected = (tag: string, appTypes: AppType[] = ['pemmo', 'corvano']) =>
  appTypes.map((appType) => ({ appType, tag, isOwner: false }));
const tagged = (tag: string, others = connected(tag)) => [{ appType: 'fendra' as const, tag, isOwner: true }, ...others];
const label = (name: string, colorHex: string, resourceTags: ReturnType<typeof connected> = []) => ({ name, colorHex, resourceTags });
const field = (name: string, category: Parameters<typeof categoryIdOf>[0], more: Partial<NewElement> = {}) => ({
  name,
  elementcategory: categoryIdOf(category),
  ...more,
});

const stages = [
  label('To do', '#3a6ea5', tagged('todo')),
  label('Doing', '#a86233', connected('inProgress', ['corvano'])),
  label('Review', '#8a5aa8'),
  label('Done', '#2f7d52', tagged('done')),
];
const areas = [label('Loans', '#21807b'), label('Design', '#8a5aa8'), label('Build', '#a86233'), label('Press', '#b0485c')];

const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString().slice(0, 10);

/** The plan of an exhibition, in a list that has a view of every kind. The first of the team owns it. */
export function seedProject(team: readonly StoredUser[]) {
  const [owner, colleague] = team;
  const { list, entryOf } = seenBy(owner, () => makePlan(team));
  seenBy(colleague, () =>
    makeComment(
      { list, entry: entryOf('Sign the loan agreements') },
      { message: 'Five of six are signed. The last lender answers on Friday.' },
    ),
  );
}

function makePlan(team: readonly StoredUser[]) {
  const [owner, ...others] = team;
  const workspace = makeWorkspace(owner, {
    name: 'Harbour Museum',
    organizationId: owner.organizationId,
    resourceTags: tagged('workspace', connected('folder')),
  });
  for (const { id: userId } of others) addAccess({ userId, workspaceId: workspace.id, roleId: 'workspaceUser' });
  const resourceTags = tagged('tasks', [...connected('list', ['pemmo']), ...connected('project', ['corvano'])]);
  const list = makeList(workspace, { name: 'Winter exhibition', resourceTags }, [
    field('Title', 'Textfield', { resourceTags: connected('title') }),
    field('Stage', 'Categories', { resourceTags: tagged('stage'), elementData: { predefinedCategories: stages } }),
    field('Area', 'Categories', { elementData: { predefinedCategories: areas } }),
    field('When', 'Date', { resourceTags: connected('dueDate') }),
    field('Who', 'Persons', { resourceTags: connected('assignments') }),
    field('Hours', 'Number', { resourceTags: connected('workload', ['corvano']), elementData: { format: { name: 'integer' } } }),
    field('Notes', 'Textfield', { resourceTags: connected('notes'), businessData: { textType: 'markdown' } }),
    field('Files', 'Files', { resourceTags: connected('files') }),
  ]);
  const elementData = { childListUUID: list.uuid };
  makeElement(list, field('Steps', 'Subentries', { elementData, resourceTags: connected('subtasks', ['corvano']) }));
  makeElement(list, field('After', 'Dependencies', { elementData, resourceTags: connected('dependencies', ['corvano']) }));
  const fields: Record<string, ListElement> = Object.fromEntries(elementsOf(list.id).map((element) => [element.name, element]));
  const key = (name: string, suffix: string) => `${fields[name].uuid}_${suffix}`;
  const choose = (name: string, option: string) => [
    found(fields[name].elementData.predefinedCategories?.find((one) => one.name === option)).id,
  ];

  const tasks = plan.flatMap((parent) => [parent, ...(parent.steps ?? [])]);
  const uuids = new Map(tasks.map(({ title }) => [title, randomUUID()]));
  const grant = found(grantOf({ userId: owner.id }, 'list', list.id));
  const entries = makeEntries(
    list,
    grant,
    tasks.map(({ title, stage, area, start, days, person, hours, notes, steps }) => ({
      uuid: uuids.get(title),
      sortOrder: 'highest' as const,
      [key('Title', 'text')]: title,
      [key('Stage', 'categories')]: choose('Stage', stage),
      [key('Area', 'categories')]: choose('Area', area),
      [key('When', 'date')]: inDays(start),
      [key('When', 'endDate')]: days > 1 ? inDays(start + days - 1) : null,
      [key('When', 'hasTime')]: false,
      [key('Who', 'persons')]: [team[person].id],
      [key('Hours', 'number')]: steps ? null : hours,
      [key('Notes', 'text')]: notes ?? null,
      [key('Notes', 'textType')]: 'markdown',
    })),
  );
  const entryOf = (title: string) => found(entries.find(({ uuid }) => uuid === uuids.get(title)));
  const change = (title: string, values: Record<string, unknown>) => changeEntry(list, grant, found(getEntry(entryOf(title).id)), values);
  for (const [index, { title, steps = [] }] of plan.entries()) {
    const references = steps.map((step) => uuids.get(step.title));
    change(title, { [key('Steps', 'connected')]: true, [key('Steps', 'sortOrder')]: index + 1, [key('Steps', 'references')]: references });
  }
  for (const { title, after } of tasks) if (after) change(title, { [key('After', 'references')]: [uuids.get(after)] });
  const upload = { name: 'Floor plan.svg', type: 'image/svg+xml', bytes: Buffer.from(floorPlan) };
  change('Draw the floor plan', { [key('Files', 'files')]: [storeFile(upload, { listId: list.id, elementId: fields.Files.id }).id] });

  const { viewTypes } = CODES;
  const subentriesElementShortId = fields.Steps.shortId;
  const views: (Pick<View, 'type' | 'name'> & Partial<View>)[] = [
    {
      type: viewTypes.KANBAN,
      name: 'Board',
      settings: { sortByX: fields.Stage.shortId, aggregateBy: 'COUNT', badgeImagePosition: 'top', maxNumberOfElementsInBadge: 3 },
    },
    { type: viewTypes.TABLE, name: 'Table' },
    { type: viewTypes.CALENDAR, name: 'Calendar', settings: { view: 'month' } },
    { type: viewTypes.GANTT, name: 'Timeline', settings: { workloadElementShortId: fields.Hours.shortId } },
    { type: viewTypes.HIERARCHY, name: 'Hierarchy', settings: { subentriesElementShortId } },
    { type: viewTypes.MINDMAP_V2, name: 'Mind map', settings: { subentriesElementShortId } },
    { type: viewTypes.WIKI, name: 'Wiki' },
    { type: viewTypes.FILES, name: 'Files' },
    { type: viewTypes.FORM, name: 'Form' },
  ];
  for (const view of views) makeView({ listId: list.id }, view);
  seedLegacyMindMap(workspace, owner);
  return { list, entryOf };
}
