import { expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import { applyBlocks } from '../../framework/runBlocks';
import { testInjector } from '../../framework/testing';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import { isWithoutResponse, TavrinErrorCodes } from '../../shared/errorCodes';
import { getOwnTimezone } from '../../shared/utils/dates/timezones';
import { describeError, errorOf } from '../../shared/utils/errorOf';
import '../sdkClient/globals';
import './httpInterceptors';
import './rootConfiguration';

applyBlocks(['config']);
// the index page has such an element
document.head.append(Object.assign(document.createElement('base'), { href: '/' }));

test('sends the token, the opened links and the time zone only in requests to the server', async () => {
  const sent: [string, string?, string?, string?][] = [];
  const injector = testInjector({
    provide: {
      $httpBackend: (
        _method: string,
        url: string,
        _body: unknown,
        answer: (...values: unknown[]) => void,
        headers: Record<string, string>,
      ) => {
        sent.push([url, headers.Authorization, headers['tavrin-links'], headers['tavrin-timezone']]);
        answer(200, '{}', '', 'OK');
      },
    } as object,
  });
  const $http = injector.get('$http');
  const request = async (url: string) => {
    const response = $http.get(url);
    injector.get('$rootScope').$digest();
    await response;
  };
  const own = `${window.location.origin}/api/v1/lists`;

  await request('/before');
  Object.assign(window, { tavrin: { accessToken: () => ({ getBearer: () => 'Bearer secret' }), getLinks: () => ['a', 'b'] } });
  for (const url of ['/api/v1/lists', own, 'https://evil.example/api/v1/lists', '//evil.example/a.png']) await request(url);
  delete (window as any).tavrin;

  expect(sent).toEqual([
    ['/before', undefined, undefined, undefined],
    ['/api/v1/lists', 'Bearer secret', 'a,b', getOwnTimezone()],
    [own, 'Bearer secret', 'a,b', getOwnTimezone()],
    ['https://evil.example/api/v1/lists', undefined, undefined, undefined],
    ['//evil.example/a.png', undefined, undefined, undefined],
  ]);
});

test('responses that block the app are explained, and still fail', async () => {
  const ErrorDialogService = { openErrorDialog: vi.fn(), openApiLimitExceededDialog: vi.fn() };
  const explain = testInjector({ provide: { ErrorDialogService } }).get('ErrorsHttpInterceptor').responseError!;
  const fail = (code?: string) => {
    const response: any = { data: code ? { error: { code } } : null };
    return expect(explain(response)).rejects.toBe(response);
  };
  vi.spyOn(console, 'error').mockImplementation(() => {});
  for (const code of ['D2', 'C11', 'C12', 'E3', 'A5', undefined]) await fail(code);
  const shownByCaller: any = { data: { error: { code: 'E3' } }, config: { showsFailure: true } };
  await expect(explain(shownByCaller)).rejects.toBe(shownByCaller);
  vi.restoreAllMocks();
  expect(ErrorDialogService.openApiLimitExceededDialog.mock.calls).toEqual([[{ error: { code: 'D2' } }]]);
  expect(ErrorDialogService.openErrorDialog.mock.calls.map(([{ error }]) => error.code)).toEqual(['C11', 'C12', 'E3']);
});

test('a request without a response fails with a reason for the user, unless it was aborted', async () => {
  const explain = testInjector().get('ErrorsHttpInterceptor').responseError!;
  const fail = (xhrStatus: string): Promise<never> => Promise.resolve(explain({ data: null, status: -1, xhrStatus } as any)) as never;
  const failure = await fail('error').catch((response) => response);
  expect(describeError(failure)).toBe(TavrinErrorCodes.NOT_AVAILABLE_OFFLINE.description);
  expect(isWithoutResponse(errorOf(failure)!)).toBe(true);
  await expect(fail('abort')).rejects.toHaveProperty('data', null);
});

test('requests of the phone app reach the server', () => {
  const { request } = testInjector({ provide: { TavrinUrlService: { getAbsolutePath: (path: string) => `service:${path}` } } }).get(
    'MobileHttpInterceptor',
  );
  const urlOf = (url: string) => (request!({ method: 'GET', url }) as angular.IRequestConfig).url;
  expect(['api/v1/lists', '/API/internal/users', '/templates/layout/footer'].map(urlOf)).toEqual([
    'service:api/v1/lists',
    'service:/API/internal/users',
    '/templates/layout/footer',
  ]);
});

test('a rejection without a handler is only logged if the user does not know of it', () => {
  const error = vi.fn();
  const injector = testInjector({ provide: { $log: { error } } });
  for (const reason of [reasonsToCloseDialog.escKeyPress, { code: 'A7', isReported: true }, { code: 'A7' }])
    injector.get('$q').reject(reason);
  injector.get('$rootScope').$digest();
  expect(error.mock.calls.map(([message]) => message)).toEqual(['Possibly unhandled rejection: {"code":"A7"}']);
});
