import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import * as x from '../../src/shared/automations/expressions';
import * as steps from '../../src/shared/automations/steps';
import { type AutomationAction, type AutomationExpression, type AutomationTrigger, CODES, type FilterTree } from '../../src/shared/records';
import { request, signUp, startService, type TestService, type TestUser } from '../../tests/fixtures/service';
import { openDatabase } from '../db/database';
import { databaseFile, engine } from '../db/dataFolder';
import { users } from '../db/tables';
import { ask, asStep, codeOf, makeList, meet, type TestList, uuid } from '../testing';

let service: TestService;
let ada: TestUser;
let ben: TestUser;
let path: string;
let organization: string;

beforeAll(async () => {
  service = await startService({ keep: true });
  [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  organization = `organizations/${(await ask(ada, 'GET', 'users/me')).organizationId}`;
  path = `${organization}/automations`;
});
afterAll(() => service.close());

async function restart() {
  await service.close();
  service = await startService({ folder: service.folder });
  for (const user of [ada, ben]) {
    user.request = (method, url, body, headers) =>
      request(service.url, method, url, body, { authorization: `Bearer ${user.token}`, ...headers });
  }
}

const constant = x.buildConstantExpression;
const triggerEntry = x.buildAutomationTriggerEntryExpression();
const template = (...pieces: (string | AutomationExpression)[]) =>
  x.buildTemplateExpression(pieces.map((piece) => (typeof piece === 'string' ? constant(piece) : piece)));
const field = (element: { uuid: string }, entryIdentifiers = triggerEntry) =>
  x.buildEntryElementValueExpression({ element, entryIdentifiers });
const titleOf = (list: TestList) => x.buildFormatTextElementValueExpression(field(list.byName.Title));
const text = (...pieces: (string | AutomationExpression)[]) => x.buildTextfieldElementValueExpression(template(...pieces));
const values = (list: TestList, byName: Record<string, AutomationExpression>) =>
  x.buildEntryPrototypeExpression(
    Object.entries(byName).map(([name, value]) => ({ elementUUID: constant(list.byName[name].uuid), value })),
  );
const createIn = (list: TestList, byName: Record<string, AutomationExpression>) =>
  steps.buildCreateEntryAction({ listId: list.id, entryPrototype: values(list, byName) });
const change = (list: TestList, byName: Record<string, AutomationExpression>) =>
  steps.buildUpdateEntryAction({ entryIdentifiers: triggerEntry, entryPrototype: values(list, byName) });
const onCreated = ({ id }: TestList) => steps.buildCreatedEntryTrigger({ listId: id });
const comment = steps.buildCreatedEntryCommentAction({ entryIdentifiers: triggerEntry, message: template('Seen') });

async function automate(trigger: AutomationTrigger, ...actions: AutomationAction[]) {
  const { automation } = await ask(ada, 'POST', path, { name: 'Rule', trigger, actions });
  const own = `${path}/${automation.uuid}`;
  const runs = async () => (await ask(ada, 'GET', `${own}/activities?limit=100`)).activities;
  return { ...automation, path: own, runs, errors: async () => (await runs()).map(errorOf) };
}
const errorOf = (run: { changedData: { failedAction?: { error: { message: string } } } }) => run.changedData.failedAction?.error.message;

/** Waits until all automations have run. */
async function settle() {
  const database = new (engine().DatabaseSync)(databaseFile(service.folder));
  const countWaiting = () => database.prepare('SELECT count(*) AS count FROM automationEvents WHERE turn IS NOT NULL').get().count;
  await vi.waitFor(() => expect(countWaiting()).toBe(0), { timeout: 15_000, interval: 50 });
  database.close();
}

it('fills in placeholders with the stored formats, moves dates, and logs the automation as the author', async () => {
  const loans = await makeList(ada, [
    { name: 'Value', elementcategory: 2 },
    { name: 'Arrives', elementcategory: 4 },
  ]);
  const tasks = await makeList(ada, [
    { name: 'Due', elementcategory: 4 },
    { name: 'Loan', elementcategory: 16, elementData: { childListUUID: loans.uuid } },
  ]);
  const { Value, Arrives } = loans.byName;
  const number = { type: x.expressionTypes.FORMAT_NUMBER_ELEMENT_VALUE, value: field(Value), decimalFormat: constant(2) };
  const formats = { dateFormat: constant('DD.MM.YYYY'), timeFormat: constant('HH:mm'), timezone: constant('Asia/Tokyo') };
  const date = { type: x.expressionTypes.FORMAT_DATE_ELEMENT_VALUE, value: field(Arrives), ...formats };
  const create = createIn(tasks, {
    Title: text('Collect ', titleOf(loans)),
    Due: x.buildAddDurationToDateElementValueExpression({ value: field(Arrives), duration: constant({ amount: -1, unit: 'week' }) }),
    Loan: x.buildReferencesElementValueExpression(x.buildEntryReferenceArrayExpression([triggerEntry])),
  });
  const entryIdentifiers = x.buildAutomationActionEntryExpression(create);
  const rule = await automate(
    onCreated(loans),
    create,
    steps.buildCreatedEntryCommentAction({ entryIdentifiers, message: template(number, ' on ', date) }),
  );

  const arrives = { [`${Arrives.uuid}_date`]: '2027-01-20T20:00:00.000Z', [`${Arrives.uuid}_hasTime`]: true };
  const loan = await loans.add('Fog horn', { [`${Value.uuid}_number`]: 1234.5, ...arrives });
  await settle();

  const task = (await tasks.byTitle())['Collect Fog horn'];
  expect(task[`${tasks.byName.Due.uuid}_date`]).toBe('2027-01-13T20:00:00.000Z');
  expect(task[`${tasks.byName.Loan.uuid}_references`]).toEqual([loan.uuid]);
  expect((await ask(ada, 'GET', `${tasks.path}/entries/${task.id}/activities`)).activities[0]).toMatchObject({
    message: '1.234,50 on 21.01.2027 05:00',
    userId: null,
    originProvider: 'automation',
    originData: { automationUUID: rule.uuid, automationName: 'Rule' },
  });
  expect(await rule.errors()).toEqual([undefined]);
});

it('fills in formatted texts with their lines, and numbers in the language of the owner', async () => {
  const list = await makeList(ada, [
    { name: 'Notes', elementcategory: 1 },
    { name: 'Value', elementcategory: 2 },
  ]);
  const { Notes, Value } = list.byName;
  const copies = await makeList(ada, [{ name: 'Notes', elementcategory: 1 }]);
  const number = { type: x.expressionTypes.FORMAT_NUMBER_ELEMENT_VALUE, value: field(Value), decimalFormat: constant(2) };
  const notes = text(x.buildFormatTextElementValueExpression(field(Notes)), ' ', number);
  await automate(onCreated(list), createIn(copies, { Title: text(titleOf(list)), Notes: notes }));
  const add = (title: string, textType: string, written: string) =>
    list.add(title, { [`${Notes.uuid}_text`]: written, [`${Notes.uuid}_textType`]: textType, [`${Value.uuid}_number`]: 1234.5 });
  await ask(ada, 'PUT', 'users/me/settings', { language: 'fr' });
  await add('Editor', 'html', '<div>Rope &amp; <b>oil</b></div><div>Lamp</div>');
  await add('Markdown', 'markdown', '- Rope & **oil**\n- Lamp');
  await settle();
  await ask(ada, 'PUT', 'users/me/settings', { language: 'en' });
  const written = Object.values(await copies.byTitle()).map((copy) => copy[`${copies.byName.Notes.uuid}_text`]);
  expect(written).toEqual(Array(2).fill('Rope & oil\nLamp 1\u202f234,50'));
});

it('runs only for watched fields, and for filters only when an entry starts to match', async () => {
  const list = await makeList(ada, [{ name: 'Stock', elementcategory: 2 }]);
  const { Stock } = list.byName;
  const low = { AND: { TERMS: [{ elementId: Stock.id, modus: CODES.filterTermModi.LESS_OR_EQUAL, numberTo: 10, negated: false }] } };
  const rules = [
    await automate(steps.buildUpdatedEntryTrigger({ listId: list.id }), comment),
    await automate(steps.buildUpdatedEntryTrigger({ listId: list.id, elementUUIDs: [Stock.uuid] }), comment),
    await automate(steps.buildMatchedEntryTrigger({ listId: list.id, toFilter: low }), comment),
    await automate(steps.buildMatchedEntryTrigger({ listId: list.id, fromFilter: low }), comment),
  ];
  const key = `${Stock.uuid}_number`;
  const entry = await list.add('Postcards', { [key]: 50 });
  await list.add('Posters', { [key]: 1 });
  for (const body of [{ [key]: 5 }, { [key]: 4 }, { [key]: 4 }, { [list.title]: 'Cards' }, { [key]: 60 }]) {
    await ask(ada, 'PUT', `${list.path}/entries/${entry.id}`, body);
  }
  await settle();
  expect((await Promise.all(rules.map(({ runs }) => runs()))).map(({ length }) => length)).toEqual([4, 3, 2, 1]);
});

it('keeps the actions before a failed one, stops after too many failures, mails why, and runs again after a reset', async () => {
  const list = await makeList(ada, [], { headers: { 'tavrin-app-type': 'corvano' } });
  const archive = steps.buildDeprecateEntryAction({ entryIdentifiers: triggerEntry });
  const rule = await automate(onCreated(list), archive, change(list, { Title: text('Too late') }), comment);
  const limit = CODES.automation.MAX_CONSECUTIVE_ERROR_COUNT;
  await ask(ada, 'PUT', 'users/me/settings', { language: 'de' });
  await ask(
    ada,
    'POST',
    `${list.path}/entries-bulk`,
    Array.from({ length: limit + 3 }, (_, index) => ({ [list.title]: `${index}` })),
  );
  await settle();

  expect(await rule.errors()).toEqual(Array(limit + 1).fill('The entry is archived and cannot be changed.'));
  const { email } = await ask(ada, 'GET', 'users/me');
  const { body } = await ada.request('GET', `/mails?to=${encodeURIComponent(email)}`);
  expect(body.match(/<h2>.*Rule.*/g)).toEqual(['<h2>Die Automatisierung „Rule“ wurde wegen Fehlläufen angehalten.</h2>']);
  for (const part of ['Der Eintrag ist archiviert', `href="${service.url.replace('//', '//corvano.')}/c/`]) expect(body).toContain(part);
  await ask(ada, 'PUT', 'users/me/settings', { language: 'en' });
  expect(Object.keys((await rule.runs())[0].changedData.context.actions)).toEqual([archive.uuid]);
  expect(Object.keys(await list.byTitle())).toHaveLength(2);
  expect(await ask(ada, 'GET', `${rule.path}/activities?limit=5&skip=5`)).toMatchObject({
    activities: { length: 5 },
    thereAreMoreResults: true,
  });

  await ask(ada, 'PUT', `${rule.path}/reset`, {});
  await list.add('Again');
  await settle();
  expect((await ask(ada, 'GET', rule.path)).automation.consecutiveErrorCount).toBe(1);
});

it('stops at once when its owner has left, tells the owner of the organization, and runs again once somebody takes it over', async () => {
  const cleo = await signUp(service, 'Cleo');
  const userUUID = await meet(ada, cleo);
  const list = await makeList(ada);
  const share = () => ask(ada, 'POST', `${list.path}/accesses`, { userUUID, roleId: 'listUser' });
  const { access: role } = await ask(ada, 'POST', `${organization}/accesses`, { userId: cleo.id, roleId: 'organizationAdmin' });
  const { access } = await share();
  const rule = await automate(onCreated(list), comment);
  await ask(cleo, 'PUT', rule.path, { name: 'Greeting', actions: [{ ...comment, uuid: uuid() }] });
  const addAll = async (...titles: string[]) => {
    for (const title of titles) await list.add(title);
    await settle();
  };
  const mailedPaths = async (user: TestUser) => {
    const { email } = await ask(user, 'GET', 'users/me');
    const { body } = await user.request('GET', `/mails?to=${encodeURIComponent(email)}`);
    const mails: string[] = body.split('<h2>').filter((mail: string) => mail.includes('Greeting'));
    return mails.map((mail) => /href="([^"]+)/.exec(mail)?.[1].replace(service.url, ''));
  };
  const lacksRights = expect.stringContaining('lacks the rights');
  // a list of Ben that Ada cannot open
  await ask(ada, 'POST', `workspaces/${list.workspaceId}/accesses`, { userUUID: await meet(ada, ben), roleId: 'workspaceAdmin' });
  const hidden = await makeList(ben, [], { workspaceId: list.workspaceId });
  await ask(ben, 'PUT', `${hidden.path}/visibility`, { visibility: 0 });
  await ask(ben, 'POST', `${hidden.path}/accesses`, { userUUID: await meet(ben, cleo), roleId: 'listUser' });
  await ask(cleo, 'POST', path, { name: 'Greeting', trigger: onCreated(hidden), actions: [{ ...comment, uuid: uuid() }] });

  // an administrator can get the rights back
  await ask(ada, 'DELETE', `${list.path}/accesses/${access.uuid}`);
  await addAll('Between');
  await share();
  await addAll('After');
  expect(await rule.errors()).toEqual([undefined, lacksRights]);

  await ask(ada, 'DELETE', `${organization}/accesses/${role.uuid}`);
  await ask(ada, 'DELETE', `${organization}/users/${cleo.id}/accesses`);
  await addAll('First', 'Second');
  expect(await rule.errors()).toEqual([lacksRights, undefined, lacksRights]);
  await hidden.add('Third');
  await settle();
  expect([await mailedPaths(ada), await mailedPaths(cleo)]).toEqual([['/organization', `/c/${list.shortId}`], []]);

  await ask(ada, 'PUT', rule.path, { actions: [comment] });
  await ask(ada, 'PUT', `${rule.path}/reset`, {});
  await addAll('Third');
  expect((await rule.errors())[0]).toBeUndefined();
});

it('fails instead of clearing a field when a label, person or watched field that it names is gone', async () => {
  const predefinedCategories = [{ name: 'Open' }, { name: 'Paid' }];
  const list = await makeList(ada, [
    { name: 'Stage', elementcategory: 6, elementData: { predefinedCategories } },
    { name: 'Who', elementcategory: 14 },
    { name: 'Note', elementcategory: 1 },
  ]);
  const { Stage, Who, Note } = list.byName;
  const [open, paid] = Stage.elementData.predefinedCategories;
  const { access } = await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, ben), roleId: 'listUser' });
  const onTitle = steps.buildUpdatedEntryTrigger({ listId: list.id, elementUUIDs: [list.byName.Title.uuid] });
  const withStage = (label: { id: number }) => ({
    elementId: Stage.id,
    modus: CODES.filterTermModi.CONTAINS,
    filterCategories: [label.id],
  });
  const whenMatched = (toFilter: FilterTree) => automate(steps.buildMatchedEntryTrigger({ listId: list.id, toFilter }), comment);
  const rules = [
    await automate(onTitle, change(list, { Stage: x.buildCategoriesElementValueExpression([paid.id]) })),
    await automate(onTitle, change(list, { Who: x.buildPersonsElementValueExpression([ben.id]) })),
    await automate(steps.buildUpdatedEntryTrigger({ listId: list.id, elementUUIDs: [Note.uuid] }), comment),
    await whenMatched({ AND: { TERMS: [withStage(paid)] } }),
    await whenMatched({ OR: { TERMS: [withStage(paid), withStage(open)] } }),
  ];
  const kept = { [`${Stage.uuid}_categories`]: [open.id], [`${Who.uuid}_persons`]: [ada.id] };
  const entry = await list.add('Lamp', kept);
  await settle();

  const elementData = { ...Stage.elementData, predefinedCategories: [open, { ...paid, deprecated_at: new Date().toISOString() }] };
  await ask(ada, 'PUT', `${list.path}/elements/${Stage.id}`, { elementData });
  await ask(ada, 'DELETE', `${list.path}/accesses/${access.uuid}`);
  await ask(ada, 'DELETE', `${list.path}/elements/${Note.id}`);
  await ask(ada, 'PUT', `${list.path}/entries/${entry.id}`, { [list.title]: 'Lamps' });
  await settle();

  expect((await list.byTitle()).Lamps).toMatchObject(kept);
  expect(await Promise.all(rules.map(({ errors }) => errors()))).toEqual([
    [expect.stringContaining('label')],
    [expect.stringContaining('person')],
    [expect.stringContaining('watches')],
    [expect.stringContaining('label')],
    [undefined],
  ]);
});

it('leaves out people who have left the list, unless they are assigned already, and fails only if nothing else is left to do', async () => {
  const who = { name: 'Who', elementcategory: 14 };
  const [list, other] = [await makeList(ada, [who]), await makeList(ada)];
  const whoKey = `${list.byName.Who.uuid}_persons`;
  const userUUID = await meet(ada, ben);
  // the owner of the automations still knows Ben from the other list
  const [{ access }] = await Promise.all(
    [list, other].map(({ path }) => ask(ada, 'POST', `${path}/accesses`, { userUUID, roleId: 'listUser' })),
  );
  const assign = (...ids: number[]) => change(list, { Who: x.buildPersonsElementValueExpression(ids) });
  const rules = [
    await automate(onCreated(list), assign(ada.id, ben.id)),
    await automate(onCreated(list), assign(ben.id), comment),
    await automate(onCreated(list), comment, assign(ben.id)),
    await automate(onCreated(list), createIn(other, { Title: text('Call') }), assign(ben.id)),
    await automate(onCreated(list), assign(ben.id)),
  ];
  await ask(ada, 'DELETE', `${list.path}/accesses/${access.uuid}`);
  await list.add('Left');
  await settle();
  const { Left } = await list.byTitle();
  expect([Left[whoKey], Left.comment_count, Object.keys(await other.byTitle())]).toEqual([[ada.id], 2, ['Call']]);
  expect(await Promise.all(rules.map(({ errors }) => errors()))).toEqual([
    ...Array(4).fill([undefined]),
    [expect.stringContaining('person')],
  ]);
  const [run] = await rules[1].runs();
  expect(Object.keys(run.changedData.context.actions)).toEqual([rules[1].actions[1].uuid]);

  await list.add('Assigned', { [whoKey]: [ben.id] });
  await settle();
  expect((await list.byTitle()).Assigned[whoKey]).toEqual([ben.id]);
});

it('does not see new entries and lists that are gone, and changes that are undone, before it runs', async () => {
  const predefinedCategories = [{ name: 'Doing' }, { name: 'Done' }];
  const list = await makeList(ada, [{ name: 'Stage', elementcategory: 6, elementData: { predefinedCategories } }]);
  const { Stage } = list.byName;
  const [doing, done] = Stage.elementData.predefinedCategories.map(({ id }: { id: number }) => id);
  const isDone = { elementId: Stage.id, modus: CODES.filterTermModi.CONTAINS, filterCategories: [done], negated: false };
  const rules = [
    await automate(onCreated(list), comment),
    await automate(steps.buildMatchedEntryTrigger({ listId: list.id, toFilter: { AND: { TERMS: [isDone] } } }), comment),
  ];
  const { id } = await list.add('Lamp');
  const move = (label: number, step: string, undone?: string) =>
    ask(ada, 'PUT', `${list.path}/entries/${id}`, { [`${Stage.uuid}_categories`]: [label] }, asStep(step, undone));
  const countRuns = async () => {
    await settle();
    return (await Promise.all(rules.map(({ runs }) => runs()))).map(({ length }) => length);
  };
  // automations have just run, and run again in a second
  expect(await countRuns()).toEqual([1, 0]);
  const step = uuid();
  const mistake = `${list.path}/entries/${(await list.add('Mistake')).id}`;
  const [removed, restored] = [uuid(), uuid()];
  await ask(ada, 'DELETE', mistake, {}, asStep(removed));
  await move(done, step);
  await move(doing, uuid(), step);
  expect(await countRuns()).toEqual([1, 0]);
  await move(done, uuid());
  expect(await countRuns()).toEqual([1, 1]);
  // it is new once more after a redo, but only once
  await ask(ada, 'PUT', `${mistake}/restore`, {}, asStep(restored, removed));
  expect(await countRuns()).toEqual([2, 1]);
  await ask(ada, 'DELETE', mistake, {}, asStep(removed, restored));
  await ask(ada, 'PUT', `${mistake}/restore`, {}, asStep(uuid(), removed));
  expect(await countRuns()).toEqual([2, 1]);
  // somebody who finds it in the archive expects no mails about a new entry, also not after another undo
  const found = `${list.path}/entries/${(await list.add('Found again')).id}`;
  await ask(ada, 'DELETE', found, {});
  await settle();
  await ask(ada, 'PUT', `${found}/restore`, {});
  await ask(ada, 'PUT', found, { [list.title]: 'Found' }, asStep(uuid(), uuid()));
  expect(await countRuns()).toEqual([2, 1]);
  await list.add('Late');
  await ask(ada, 'DELETE', list.path, {});
  expect(await countRuns()).toEqual([2, 1]);
});

it('returns an entry that it has archived if the change before is undone, but not if that has added the entry', async () => {
  const [list, inbox] = [await makeList(ada, [{ name: 'Below', elementcategory: 18 }]), await makeList(ada)];
  const archive = steps.buildDeprecateEntryAction({ entryIdentifiers: triggerEntry });
  const below = `${list.byName.Below.uuid}_references`;
  const [lamp, hook] = [await list.add('Lamp'), await list.add('Hook')];
  const { id } = lamp;
  await list.add('Wall', { [below]: [lamp.uuid, hook.uuid] });
  await automate(steps.buildUpdatedEntryTrigger({ listId: list.id, elementUUIDs: [list.byName.Title.uuid] }), archive);
  await automate(onCreated(inbox), archive);
  const [changed, added] = [uuid(), uuid()];
  // may change entries, but not archive or restore them
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, ben), roleId: 'listContributor' });
  await ask(ben, 'PUT', `${list.path}/entries/${id}`, { [list.title]: 'Done' }, asStep(changed));
  const mail = await ask(ada, 'POST', `${inbox.path}/entries`, { [inbox.title]: 'Mail' }, asStep(added));
  await settle();
  expect([Object.keys(await list.byTitle()), await inbox.byTitle()]).toEqual([['Hook', 'Wall'], {}]);

  await ask(ben, 'PUT', `${list.path}/entries/${id}`, { [list.title]: 'Lamp' }, asStep(uuid(), changed));
  await ask(ada, 'DELETE', `${inbox.path}/entries/${mail.id}`, {}, asStep(uuid(), added));
  // the undo does not archive it again
  await settle();
  const restored = await list.byTitle();
  expect([Object.keys(restored), await inbox.byTitle()]).toEqual([['Lamp', 'Hook', 'Wall'], {}]);
  expect(restored.Wall[below]).toEqual([lamp.uuid, hook.uuid]);
});

it('goes on after texts that are too long', async () => {
  const [list, copies] = [await makeList(ada), await makeList(ada)];
  const rule = await automate(onCreated(list), createIn(copies, { Title: text(titleOf(list), titleOf(list)) }));
  const long = { [list.title]: 'x'.repeat(60_000) };
  await ask(ada, 'POST', `${list.path}/entries-bulk`, Array(CODES.automation.MAX_CONSECUTIVE_ERROR_COUNT + 1).fill(long));
  await list.add('Ha');
  await settle();
  expect(Object.keys(await copies.byTitle())).toEqual(['HaHa']);
  expect((await rule.errors()).filter(Boolean)).toHaveLength(CODES.automation.MAX_CONSECUTIVE_ERROR_COUNT + 1);
});

it('mentions the people whom its owner has named in a comment, but none whom a value names', async () => {
  const list = await makeList(ada);
  await ask(ada, 'POST', `${list.path}/accesses`, { userUUID: await meet(ada, ben), roleId: 'listUser' });
  const { username } = await ask(ben, 'GET', 'users/me');
  const message = template(`@${username} `, titleOf(list));
  await automate(onCreated(list), steps.buildCreatedEntryCommentAction({ entryIdentifiers: triggerEntry, message }));
  await list.add('@all see this');
  await settle();
  const mentions = async (user: TestUser) =>
    (await ask(user, 'GET', 'users/me/notifications')).notifications.filter(
      ({ notificationType }: any) => notificationType === CODES.notificationTypes.MENTION,
    );
  expect([await mentions(ada), await mentions(ben)]).toMatchObject([{ length: 0 }, { length: 1 }]);
});

it('rolls back an action that fails halfway', async () => {
  const list = await makeList(ada, [{ name: 'Waits', elementcategory: 19 }]);
  const entry = await list.add('Alone');
  const itself = x.buildDependenciesElementValueExpression({ references: [entry.uuid], tags: {}, milestone: false });
  const rule = await automate(steps.buildUpdatedEntryTrigger({ listId: list.id }), change(list, { Title: text('Broken'), Waits: itself }));
  await ask(ada, 'PUT', `${list.path}/entries/${entry.id}`, { [list.title]: 'Renamed' });
  await settle();
  expect(await rule.errors()).toEqual([expect.any(String)]);
  expect(Object.keys(await list.byTitle())).toEqual(['Renamed']);
});

it('stops automations that trigger each other, and chains that branch out', async () => {
  const [one, other] = [await makeList(ada), await makeList(ada)];
  await automate(onCreated(one), createIn(other, { Title: text(titleOf(one), ' there') }));
  await automate(onCreated(other), createIn(one, { Title: text(titleOf(other), ' and back') }));
  await one.add('Go');

  const [first, second, third] = [await makeList(ada), await makeList(ada), await makeList(ada)];
  const twenty = (list: TestList) => Array.from({ length: 20 }, () => createIn(list, { Title: text('More') }));
  await automate(onCreated(first), ...twenty(second));
  await automate(onCreated(second), ...twenty(third));
  const last = await automate(onCreated(third), comment);
  await first.add('Spread');
  await settle();

  expect(Object.keys(await one.byTitle()).sort()).toEqual(['Go', 'Go there and back']);
  expect(await other.all()).toHaveLength(1);
  expect(await last.errors()).toEqual([expect.stringContaining('more than 100 runs'), ...Array(80).fill(undefined)]);
  // clients show the text with this id in the user's language
  const translation = { descriptionId: 'ERRORS.AUTOMATION_TOO_MANY_RUNS', descriptionValues: { count: 100 } };
  expect((await last.runs())[0].changedData.failedAction.error).toMatchObject(translation);
});

it('lets lists take turns, so that none waits for another one with many changes, and goes on after a restart', async () => {
  const [customers, calls, others] = [await makeList(ada), await makeList(ada), await makeList(ada)];
  await automate(onCreated(customers), createIn(calls, { Title: text('Call ', titleOf(customers)) }));
  const other = await automate(onCreated(others), comment);
  await others.add('First');
  // automations have just run, and run again in a second
  await settle();
  const titles = Array.from({ length: 100 }, (_, index) => `${index}`);
  const added = titles.map((title) => ({ [customers.title]: title }));
  await ask(ada, 'POST', `${customers.path}/entries-bulk`, added);
  await others.add('Second');
  await vi.waitFor(async () => expect(await calls.all()).not.toEqual([]), { interval: 20 });
  await restart();
  await settle();

  const made = await calls.all();
  expect(made.map(({ displayString }) => displayString)).toEqual(titles.map((title) => `Call ${title}`));
  const { activities } = await ask(ada, 'GET', `${path}/activities?limit=50`);
  expect(activities.map(({ changedData }: any) => changedData.automation.uuid)).not.toContain(other.uuid);
});

it("rejects incomplete steps and lists that the caller may not use, also in other users' automations", async () => {
  const [secret, foreign] = [await makeList(ada), await makeList(ben)];
  await ask(ada, 'PUT', `${secret.path}/visibility`, { visibility: 0 });
  const refused = [
    { trigger: onCreated(secret), actions: [] },
    { trigger: onCreated(foreign), actions: [comment] },
    { trigger: onCreated(secret), actions: [comment, comment] },
    { trigger: onCreated(secret), actions: Array.from({ length: 21 }, () => ({ ...comment, uuid: uuid() })) },
  ];
  for (const body of refused) expect(await codeOf(ada, 'POST', path, { name: 'Rule', ...body })).toBe('C21');

  const rule = await automate(onCreated(secret), comment);
  await meet(ada, ben);
  await ask(ada, 'POST', `${organization}/accesses`, { userId: ben.id, roleId: 'organizationAdmin' });
  expect(await codeOf(ben, 'PUT', rule.path, { actions: [change(secret, { Title: text('Mine') })] })).toBe('C21');
  await ask(ben, 'PUT', rule.path, { active: false });
  await secret.add('Quiet');
  await settle();
  expect(await rule.runs()).toEqual([]);
});

it('stops with a failed run when its list goes to another organization, and runs again once the list is back and errors are reset', async () => {
  const list = await makeList(ada);
  const rule = await automate(onCreated(list), comment);
  const { organizationId } = await ask(ben, 'GET', 'users/me');
  await meet(ben, ada);
  await ask(ben, 'POST', `organizations/${organizationId}/accesses`, { userId: ada.id, roleId: 'organizationAdmin' });
  const count = async () => (await ask(ada, 'GET', rule.path)).automation.consecutiveErrorCount;
  const foreign = 'The list belongs to another organization.';

  await ask(ada, 'PUT', `workspaces/${list.workspaceId}/organizations/${organizationId}`);
  expect(await rule.errors()).toEqual([foreign]);
  expect((await rule.runs())[0].changedData.failedAction.error.descriptionId).toBe('ERRORS.AUTOMATION_OTHER_ORGANIZATION');
  expect(await count()).toBe(11);
  await ask(ada, 'PUT', `${rule.path}/reset`);
  expect(await rule.errors()).toEqual([foreign, foreign]);
  expect(await count()).toBe(11);
  await ask(ada, 'PUT', rule.path, { active: false });
  await ask(ada, 'PUT', `${rule.path}/reset`);
  const { automation } = await ask(ada, 'PUT', rule.path, { active: true });
  expect(automation.consecutiveErrorCount).toBe(11);

  await ask(ada, 'PUT', `workspaces/${list.workspaceId}/${organization}`);
  await ask(ada, 'PUT', `${rule.path}/reset`);
  await list.add('Back');
  await settle();
  expect(await rule.errors()).toEqual([undefined, foreign, foreign, foreign]);
});

it('reads and writes only data that its owner may access at the time of the run', async () => {
  const cleo = await signUp(service, 'Cleo');
  const list = await makeList(ada, [{ name: 'Salary', elementcategory: 1 }]);
  const { Title, Salary } = list.byName;
  const userUUID = await meet(ada, cleo);
  await ask(ada, 'POST', `${organization}/accesses`, { userId: cleo.id, roleId: 'organizationAdmin' });
  const { access } = await ask(ada, 'POST', `${list.path}/accesses`, {
    userUUID,
    roleId: 'listUser',
    elementRestrictions: { mode: 'DENY_LIST', elementIds: [Salary.id] },
    entryRestrictions: { filter: { AND: { TERMS: [{ elementId: Title.id, modus: 'contains', text: 'Open' }] } } },
  });
  const hidden = await list.add('Hidden');
  const entryIdentifiers = x.buildEntryIdentifiersExpression({ listId: list.id, uuid: hidden.uuid });
  const rules: Awaited<ReturnType<typeof automate>>[] = [];
  for (const action of [
    change(list, { Title: text('Open ', x.buildFormatTextElementValueExpression(field(Salary))) }),
    change(list, { Salary: text('0') }),
    change(list, { Title: text('Open ', x.buildFormatTextElementValueExpression(field(Title, entryIdentifiers))) }),
    steps.buildUpdateEntryAction({ entryIdentifiers, entryPrototype: values(list, { Title: text('Open') }) }),
    change(list, { Title: text(titleOf(list), '!') }),
  ]) {
    const rule = await automate(onCreated(list), action);
    await ask(cleo, 'PUT', rule.path, { actions: [action] });
    rules.push(rule);
  }

  const salary = { [`${Salary.uuid}_text`]: '900' };
  await list.add('Closed', salary);
  await list.add('Open day', salary);
  await settle();
  await ask(ada, 'PUT', `${list.path}/accesses/${access.uuid}`, { roleId: 'readOnlyListUser' });
  await list.add('Open night', salary);
  await settle();

  const entries = await list.byTitle();
  expect(Object.keys(entries).sort()).toEqual(['Closed', 'Hidden', 'Open day!', 'Open night']);
  expect(entries['Open day!']).toMatchObject(salary);
  const failures = await Promise.all(rules.map(async ({ errors }) => (await errors()).map(Boolean)));
  expect(failures).toEqual([...Array(4).fill([true, true]), [true, false]]);

  await ask(ada, 'PUT', `${list.path}/accesses/${access.uuid}`, { roleId: 'listUser' });
  const database = openDatabase(service.folder);
  database.transaction(() => users.update(cleo.id, { deactivated_at: new Date().toISOString() }));
  database.close();
  await list.add('Open evening', salary);
  await settle();
  expect(Object.keys(await list.byTitle())).toContain('Open evening');
});
