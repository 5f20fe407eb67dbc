import { expect, it, onTestFinished } from 'vitest';
import { CODES, type ListElement, type WorkspaceWithLists } from '../../src/shared/records';
import { ask, startWith } from '../testing';

const inQuillory = { 'tavrin-app-type': 'quillory' };
const tagOf = ({ resourceTags }: Pick<ListElement, 'resourceTags'>) => resourceTags[0]?.tag;

it('gives users of the task edition one list for tasks', async () => {
  const [service, ada] = await startWith('Ada');
  onTestFinished(() => service.close());
  const readTags = async () => {
    const workspaces: WorkspaceWithLists[] = await ask(ada, 'GET', 'users/me/workspacesWithLists');
    return workspaces.map((workspace) => [tagOf(workspace), ...workspace.lists.map(tagOf)]);
  };
  await ask(ada, 'POST', 'users/me/app-instances', { appType: 'pemmo' });
  await ask(ada, 'POST', 'users/me/app-instances', { appType: 'pemmo' });
  expect(await readTags()).toEqual([['defaultFolder', 'inbox']]);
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
