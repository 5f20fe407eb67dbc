import { afterEach, expect, it, vi } from 'vitest';
import { password, request } from '../../tests/fixtures/service';
import { ask, codeOf, startWith } from '../testing';
import { codeAt } from './twoFactor';

afterEach(() => void vi.useRealTimers());

it('computes the same codes as authenticator apps', () => {
  // the secret "12345678901234567890" and its codes are from RFC 6238
  const secret = 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ';
  expect([59, 1_111_111_109, 20_000_000_000].map((seconds) => codeAt(secret, seconds * 1000))).toEqual(['287082', '081804', '353130']);
});

it('the password alone is not enough after two-factor authentication was enabled', async () => {
  const [service, ada] = await startWith('Ada');
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() });
  const later = (seconds: number) => vi.setSystemTime(Date.now() + seconds * 1000);
  const { emails } = await ask(ada, 'GET', 'users/me');
  const signIn = async (token?: string) => {
    const login = { emailOrUsername: emails[0].email, password, token };
    const { status, body } = await request(service.url, 'POST', '/api/v1/auth/login', login);
    return status === 200 ? 'in' : body.error.code;
  };
  const path = 'users/me/twofactor/setup';

  expect(await codeOf(ada, 'PUT', path, { password, token: '123456' })).toBe('2FA1');
  const { secret, qrcode } = await ask(ada, 'GET', path);
  expect(qrcode).toMatch(/^data:image\/svg\+xml;base64,/);
  const code = () => codeAt(secret, Date.now());
  expect(await codeOf(ada, 'PUT', path, { password: 'wrong', token: code() })).toBe('A9');
  expect(await codeOf(ada, 'PUT', path, { password, token: 'abcdef' })).toBe('2FA2');
  expect(await signIn()).toBe('in');
  const { user, backupCodes } = await ask(ada, 'PUT', path, { password, token: code() });
  expect(user.isTwoFactorAuthenticationEnabled).toBe(true);
  expect(await codeOf(ada, 'GET', path)).toBe('E3');

  expect([await signIn(), await signIn('000'), await signIn(code())]).toEqual(['2FA3', '2FA2', '2FA2']);
  later(60);
  expect([await signIn(code()), await signIn(code())]).toEqual(['in', '2FA2']);
  expect([await signIn(backupCodes[0]), await signIn(backupCodes[0])]).toEqual(['in', '2FA2']);

  // the link in the welcome e-mail would sign the user in
  const [, timestamp, hash] = /\/emails\/verify\/\w+\/(\d+)\/([\w-]+)/.exec((await request(service.url, 'GET', '/mails')).body)!;
  const verified = await request(service.url, 'PUT', `/api/v1/emails/${emails[0].id}/verify`, { timestamp, hash });
  expect(verified).toMatchObject({ status: 200, body: { user: { id: ada.id } } });
  expect(verified.body.token).toBeUndefined();

  later(60);
  expect(await codeOf(ada, 'DELETE', path, { password, token: '' })).toBe('2FA2');
  expect(await ask(ada, 'DELETE', path, { password, token: code() })).toMatchObject({ isTwoFactorAuthenticationEnabled: false });
  expect(await signIn()).toBe('in');
  await service.close();
});
