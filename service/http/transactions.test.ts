import { afterAll, beforeAll, expect, it } from 'vitest';
import { signUp, startService, type TestService, type TestUser } from '../../tests/fixtures/service';
import { bodyOf } from './transactions';

let service: TestService;
let ada: TestUser;
beforeAll(async () => {
  service = await startService();
  ada = await signUp(service);
});
afterAll(() => service.close());

it.each([
  ['', undefined],
  ['payload', { name: 'A', entry: { text: 'x' }, toSortUuid: 's' }],
  ['payload.entry', { text: 'x' }],
  ['payload.entry, uuid of identifiers', { text: 'x', uuid: 'u' }],
  ['[payload.entry, uuid and listId of identifiers]', [{ text: 'x', uuid: 'u', listId: 3 }]],
  ['{ reminders: [payload.entry, uuid of identifiers] }', { reminders: [{ text: 'x', uuid: 'u' }] }],
  ['{ toSortAllId: $toSortUuid, beforeAnchorAllId: $beforeAnchorUuid }', { toSortAllId: 's', beforeAnchorAllId: undefined }],
  ['{ update: { isNew: false, isRead: true }, name }', { update: { isNew: false, isRead: true }, name: 'A' }],
  ['{ entryPrototype: { uuid } }', { entryPrototype: { uuid: 'u' } }],
])('reads the body "%s"', (text, body) => {
  const payload = { name: 'A', entry: { text: 'x' }, toSortUuid: 's' };
  expect(bodyOf(text, { identifiers: { uuid: 'u', listId: 3 }, payload })).toEqual(body);
});

it('runs all actions or none, and returns the changed records', async () => {
  const settings = (value: number) => ({ action: 'UPDATE_USER_SETTINGS', identifiers: {}, payload: { value } });
  const send = (...actions: object[]) => ada.request('POST', '/api/v1/actions', { actions });
  const refused = await send(settings(1), { action: 'UPDATE_LIST', identifiers: { id: 99 }, payload: { name: 'Stolen' } });
  expect(refused.body.error.code).toBe('C2');
  expect((await ada.request('GET', '/api/v1/users/me')).body.settings).toEqual({});
  expect((await send(settings(1), settings(2))).body.currentUser.settings).toEqual({ value: 2 });
});
