import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { ask, disturb } from '../../tests/fixtures/api';
import { startApp } from '../../tests/fixtures/app';
import { makeField, makeList } from '../../tests/fixtures/lists';
import { accessProviders } from '../shared/constants/access';
import type { ListElement } from '../shared/records';
import { makeTitle } from './makeTitle';

const app = await startApp();

test('a field that is hidden from somebody, or was while the list was published, becomes the title only after a question', async () => {
  const list = await makeList(app.user);
  const [salary, note, hint] = [
    await makeField(app.user, list, 'Salary', 'Textfield'),
    await makeField(app.user, list, 'Note', 'Textfield'),
    await makeField(app.user, list, 'Hint', 'Textfield'),
  ];
  const hiding = ({ id }: { id: number }) => ({ elementRestrictions: { mode: 'DENY_LIST', elementIds: [id] } });
  await ask(app.user, 'POST', `lists/${list.id}/accesses`, {
    uuid: crypto.randomUUID(),
    provider: accessProviders.PASSWORD,
    providerData: { name: 'Guests', password: 'secret-secret' },
    ...hiding(salary),
  });
  await ask(app.user, 'PUT', `lists/${list.id}/publish`, {});
  const { accesses } = await ask(app.user, 'GET', `lists/${list.id}/accesses`);
  const { id } = accesses.find(({ provider }: { provider: string }) => provider === accessProviders.PUBLIC);
  await ask(app.user, 'PUT', `lists/${list.id}/accesses/${id}`, hiding(note));
  await ask(app.user, 'PUT', `lists/${list.id}/unpublish`);
  await app.open(list.path);
  const choose = (field: object) => makeTitle(app.get('$injector'), field as ListElement);
  const titleOf = async () =>
    (await ask(app.user, 'GET', `lists/${list.id}/elements`)).find(({ isPrimary }: ListElement) => isPrimary).name;
  const respond = (name: string, response: string) =>
    page
      .getByRole('alertdialog', { name: `Use “${name}” as title?` })
      .getByRole('button', { name: response })
      .click();

  await choose(hint);
  await expect.poll(titleOf).toBe('Hint');
  for (const [field, name, response, title] of [
    [salary, 'Salary', 'Cancel', 'Hint'],
    [salary, 'Salary', 'Use as title', 'Salary'],
    [note, 'Note', 'Use as title', 'Note'],
  ] as const) {
    const done = choose(field);
    await respond(name, response);
    await done;
    await expect.poll(titleOf).toBe(title);
  }
  // the choice must not be lost on a line that hangs
  await disturb(app.server, [{ request: `GET /api/v1/lists/${list.id}/elements/${hint.uuid}/is-hidden`, kind: 'late', delay: 10_000 }]);
  void choose(hint);
  await respond('Hint', 'Use as title');
  await expect.poll(titleOf, { timeout: 8000 }).toBe('Hint');
  await disturb(app.server, []);
});
