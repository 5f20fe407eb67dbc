import { expect, test } from 'vitest';
import { testInjector } from '../framework/testing';
import './restClient';

test('requests contain the version, the edition and a JSON body', async () => {
  const requests: any[] = [];
  const answers: any[] = [
    [200, '{"id":5}'],
    [204, ''],
    [404, '{"error":{"code":"C2"}}'],
    [403, new TextEncoder().encode('{"error":{"code":"A1"}}').buffer],
    [200, new ArrayBuffer(3)],
  ];
  const injector = testInjector({
    provide: {
      globals: { version: '1.2.3', appType: 'fendra' },
      $httpBackend: (method: string, url: string, body: any, done: (...values: any[]) => void, headers: any) => {
        requests.push({ method, url, body, headers });
        setTimeout(() => done(...answers.shift(), 'content-type: application/json', '', 'complete'));
      },
    } as object,
  });
  const { get, delete: remove } = injector.get('TavrinRest');

  expect(await get('/lists/5', { ids: [1, 2], none: null })).toEqual({ id: 5 });
  await remove('lists/5', { withEntries: true });
  await expect(injector.get('TavrinRestInternal').get('users')).rejects.toMatchObject({ status: 404, data: { error: { code: 'C2' } } });
  // the error can also be read if the response is binary data
  const asBytes = { responseType: 'arraybuffer' } as const;
  await expect(get('lists/5/export', {}, asBytes)).rejects.toMatchObject({ status: 403, data: { error: { code: 'A1' } } });
  expect((await get<ArrayBuffer>('lists/5/export', {}, asBytes)).byteLength).toBe(3);

  const [first, second, third] = requests;
  expect([first.method, first.url, second.method, second.url, third.url]).toEqual([
    'GET',
    '/api/v1/lists/5?ids=1&ids=2',
    'DELETE',
    '/api/v1/lists/5',
    '/api/internal/users',
  ]);
  expect(first.headers).toMatchObject({ 'tavrin-client-version': '1.2.3', 'tavrin-app-type': 'fendra' });
  expect([second.body, second.headers['content-type']]).toEqual(['{"withEntries":true}', 'application/json']);
});
