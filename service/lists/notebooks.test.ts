import { expect, it, onTestFinished } from 'vitest';
import { CODES, type ListElement, type WorkspaceWithLists } from '../../src/shared/records';
import { request, type TestUser } from '../../tests/fixtures/api';
import { signUp, startService, type TestService } from '../../tests/fixtures/service';
import { openDatabase } from '../db/database';
import { users } from '../db/tables';
import { ask, startWith } from '../testing';

const inQuillory = { 'tavrin-app-type': 'quillory' };
const tagOf = ({ resourceTags }: Pick<ListElement, 'resourceTags'>) => resourceTags[0]?.tag;

it('gives users of the task edition one list for tasks, also those who have had the edition before', async () => {
  const service = await startService({ keep: true });
  const [ada, ben] = [await signUp(service, 'Ada'), await signUp(service, 'Ben')];
  const readTags = async ({ token }: TestUser, { url }: TestService) => {
    const { body } = await request(url, 'GET', '/api/v1/users/me/workspacesWithLists', undefined, { authorization: `Bearer ${token}` });
    return (body as WorkspaceWithLists[]).map((workspace) => [tagOf(workspace), ...workspace.lists.map(tagOf)]);
  };
  for (const user of [ada, ben]) await ask(user, 'POST', 'users/me/app-instances', { appType: 'pemmo' });
  const begins = [['defaultFolder', 'inbox']];
  expect(await readTags(ada, service)).toEqual(begins);

  // Ada does without her list, and Ben's account is from an earlier version
  for (const user of [ada, ben]) {
    const [workspace] = await ask(user, 'GET', 'users/me/workspacesWithLists');
    await ask(user, 'DELETE', `workspaces/${workspace.id}`);
  }
  await service.close();
  const database = openDatabase(service.folder);
  database.transaction(() => users.update(ben.id, { hadInbox: undefined }));
  database.close();
  const updated = await startService({ folder: service.folder });
  expect([await readTags(ada, updated), await readTags(ben, updated)]).toEqual([[], begins]);
  await updated.close();
});

it('creates one notebook at installation, whose lists of pages share a list of tasks', async () => {
  const [service, ada] = await startWith('Ada');
  onTestFinished(() => service.close());
  const install = () => ask(ada, 'POST', 'users/me/app-instances', { appType: 'quillory' });
  const readWorkspaces = (): Promise<WorkspaceWithLists[]> => ask(ada, 'GET', 'users/me/workspacesWithLists');
  await install();
  await install();
  const [notebook, ...others] = await readWorkspaces();
  expect([tagOf(notebook), others]).toEqual(['notebook', []]);

  const second = await ask(ada, 'POST', `workspaces/${notebook.id}/lists`, { name: 'Diary' }, inQuillory);
  const [{ lists }] = await readWorkspaces();
  expect(lists.map(tagOf)).toEqual(['notes', 'tasks', 'notes']);
  expect(second.defaultViewModus).toBe(CODES.viewTypes.OUTLINE);
  const elements: ListElement[] = await ask(ada, 'GET', `lists/${second.id}/elements`);
  const targets = elements.flatMap((element) =>
    element.elementData.childList ? [[tagOf(element), element.elementData.childList.id]] : [],
  );
  expect(Object.fromEntries(targets)).toEqual({ mentions: second.id, mentionsMirror: second.id, attachedTasks: lists[1].id });

  const made: WorkspaceWithLists = await ask(ada, 'POST', 'workspaces', { name: 'Work' }, inQuillory);
  expect(made.lists.map(tagOf)).toEqual(['notes', 'tasks']);
});
