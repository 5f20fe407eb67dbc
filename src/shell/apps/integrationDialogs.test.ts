/*
 * Tests the notice for lists first without and then with a dialog of the edition.
 */
import { afterEach, expect, test } from 'vitest';
import { lazyDialogKit } from '../../ui/testing/lazyDialogs';
import './integrationDialogs.dialogs';

afterEach(() => document.body.replaceChildren());

test('the message that nothing can be connected does not count as a connection; an edition can have its own dialog', async () => {
  // Read by getInContext on each call, so assigning it later switches the same kit to the
  // edition's dialog.
  let makeOwn: unknown = null;
  const appConfig = { get: () => (value: unknown) => value, getInContext: () => makeOwn };
  const kit = lazyDialogKit({ appConfig });
  const list = { id: 1 } as any;
  const dialog = await kit.get('IntegrateListIntoAppDialog')({ list });
  const outcome = kit.follow(dialog.open());
  await kit.until(() => expect(kit.rows()).toEqual(['VELMORA.CONNECTING_THIS_RESOURCE_IS_NOT_SUPPORTED']));
  dialog.submit('done');
  // Even submitting the notice ends with a reason and not with a result.
  await kit.until(() => expect(outcome).toEqual({ reason: 'done' }));

  const own = {};
  makeOwn = (parameters: object) => Object.assign(own, parameters);
  // The edition's own object is returned unchanged, and it has received the parameters.
  expect([kit.get('IntegrateListIntoAppDialog')({ list }), own]).toEqual([own, { list }]);
});
