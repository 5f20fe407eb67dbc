import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { ask, disturb } from '../../tests/fixtures/api';
import { startApp } from '../../tests/fixtures/app';
import { makeField, makeList } from '../../tests/fixtures/lists';
import { accessProviders } from '../shared/constants/access';
import type { ListElement } from '../shared/records';
import { makeTitle } from './makeTitle';

const app = await startApp();

test('a field that is hidden from somebody becomes the title only after a question', async () => {
  const list = await makeList(app.user);
  const [salary, note, hint] = [
    await makeField(app.user, list, 'Salary', 'Textfield'),
    await makeField(app.user, list, 'Note', 'Textfield'),
    await makeField(app.user, list, 'Hint', 'Textfield'),
  ];
  const hide = ({ id }: { id: number }, expires_at: string | null) =>
    ask(app.user, 'POST', `lists/${list.id}/accesses`, {
      uuid: crypto.randomUUID(),
      provider: accessProviders.PASSWORD,
      providerData: { name: 'Guests', password: 'secret-secret', expires_at },
      elementRestrictions: { mode: 'DENY_LIST', elementIds: [id] },
    });
  await hide(salary, null);
  await hide(note, '2020-01-01T00:00:00.000Z');
  await app.open(list.path);
  const choose = (field: object) => makeTitle(app.get('$injector'), field as ListElement);
  const titleOf = async () =>
    (await ask(app.user, 'GET', `lists/${list.id}/elements`)).find(({ isPrimary }: ListElement) => isPrimary).name;

  await choose(note);
  await expect.poll(titleOf).toBe('Note');
  // the choice must not be lost on a line that hangs
  await disturb(app.server, [{ request: `GET /api/v1/lists/${list.id}/accesses`, kind: 'late', delay: 10_000 }]);
  void choose(hint);
  await expect.poll(titleOf, { timeout: 8000 }).toBe('Hint');
  await disturb(app.server, []);

  for (const [answer, title] of [
    ['Cancel', 'Hint'],
    ['Use as title', 'Salary'],
  ]) {
    const done = choose(salary);
    await page.getByRole('alertdialog', { name: 'Use “Salary” as title?' }).getByRole('button', { name: answer }).click();
    await done;
    await expect.poll(titleOf).toBe(title);
  }
});
