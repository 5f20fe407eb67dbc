import { join } from 'node:path';
import { expect, test } from 'vitest';
import { entryValueKey } from '../../src/shared/utils/entries/entryValue';
import { request, signUp, startService } from '../../tests/fixtures/service';
import { engine } from '../db/dataFolder';
import { categoryIdOf } from '../lists/elements';
import { ask, makeList, uuid } from '../testing';

test('results with the remainder of binary fractions are computed again after the update, also totals of them', async () => {
  const first = await startService({ keep: true });
  const ada = await signUp(first, 'Ada');
  const [numberId, formulaId] = [categoryIdOf('Number'), categoryIdOf('Formula')];
  const list = await makeList(ada, [
    { name: 'Amount', elementcategory: numberId },
    { name: 'Paid', elementcategory: numberId },
    { name: 'Parts', elementcategory: categoryIdOf('Subentries') },
  ]);
  const addFormula = async (name: string, formula: string) => {
    const element = { uuid: uuid(), name, elementcategory: formulaId, elementData: { formula } };
    await ask(ada, 'POST', `${list.path}/elements`, element);
    return entryValueKey(element, 'value');
  };
  const rest = await addFormula('Rest', 'Amount - Paid');
  const total = await addFormula('Total', 'sum({Parts:Rest}) * 1000000');
  const [amount, paid] = [list.byName.Amount, list.byName.Paid].map((element) => entryValueKey(element, 'number'));
  const parent = await list.add('Order');
  const invoice = await list.add('Invoice', { [amount]: 0.3, [paid]: 0.3 });
  await ask(ada, 'PUT', `${list.path}/entries/${parent.uuid}`, { [entryValueKey(list.byName.Parts, 'references')]: [invoice.uuid] });
  const before = await list.byTitle();
  const readGeneration = async () => (await ask(ada, 'GET', `${list.path}/updated-at`)).syncId;
  const generation = await readGeneration();
  await first.close();

  const stored = new (engine().DatabaseSync)(join(first.folder, 'tavrin.db'));
  const setValue = stored.prepare('UPDATE entries SET data = json_set(data, ?, ?) WHERE id = ?');
  setValue.run(`$."${rest}"`, 5.551115123125783e-17, invoice.id);
  setValue.run(`$."${total}"`, 5.551115123125783e-11, parent.id);
  stored.exec('DELETE FROM recalculations');
  stored.close();

  const again = await startService({ folder: first.folder });
  ada.request = (method, path, body, headers) =>
    request(again.url, method, path, body, { authorization: `Bearer ${ada.token}`, ...headers });
  // offline copies have to be downloaded again, since no timestamp tells that they are outdated
  await expect.poll(readGeneration, { timeout: 5000 }).not.toBe(generation);
  expect(await list.byTitle()).toEqual(before);
  expect([before.Invoice[rest], before.Order[total]]).toEqual([0, 0]);
  await again.close();
});
