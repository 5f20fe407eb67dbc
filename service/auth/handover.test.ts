/*
 * Plays a browser that carries a session from the service's own host to a subdomain: `handOver`
 * asks for a redirect whose URL holds a ticket, and `visit` follows it by hand to see whether a
 * cookie is set. Both tests share one running service and Ada's session.
 */
import { get } from 'node:http';
import { afterAll, expect, test } from 'vitest';
import { startWith } from '../testing';

const [service, ada] = await startWith('Ada');
afterAll(() => service.close());

const pemmo = service.url.replace('//', '//pemmo.');

/** Sends one request of a browser's navigation. Node may not resolve subdomains of localhost, so the host is set in the header. */
function visit(url: string, cookie = '') {
  // The base applies only to bare paths; an absolute redirect target keeps its own host, which
  // goes into the header.
  const { host, pathname, search } = new URL(url, service.url);
  return new Promise<{ status?: number; location?: string; cookie?: string }>((resolve, reject) => {
    get(service.url + pathname + search, { headers: { host, cookie } }, (response) => {
      // An unread body would keep the connection occupied.
      response.resume();
      resolve({ status: response.statusCode, location: response.headers.location, cookie: response.headers['set-cookie']?.[0] });
    }).on('error', reject);
  });
}
const handOver = (to: string, cookie = `access_token=${ada.token}`) =>
  visit(`/api/v1/auth/handover?to=${encodeURIComponent(to)}&key=abc`, cookie);
/**
 * Must match the `key` that `handOver` sends.
 */
const begun = 'handover=abc';

test('a ticket sets the cookie once, only on the host for which it was issued, and only in the browser that has begun', async () => {
  const { location = '' } = await handOver(`${pemmo}/c/a?v=b`);
  expect(location).not.toContain(ada.token);
  expect(await visit(location, begun)).toMatchObject({ location: `${pemmo}/c/a?v=b`, cookie: expect.stringContaining(ada.token) });
  expect((await visit(location, begun)).cookie).toBeUndefined();

  const { location: second = '' } = await handOver(pemmo);
  // Takes a fresh ticket, because a spent one would be refused on any host.
  expect((await visit(second.replace('pemmo', 'public'), begun)).cookie).toBeUndefined();
  for (const cookie of ['', 'handover=other']) {
    const { location: foreign = '' } = await handOver(pemmo);
    expect(await visit(foreign, cookie)).toEqual({ status: 302, location: '/', cookie: undefined });
  }
});

test('redirects visitors without a ticket, and nobody to a URL outside the editions', async () => {
  // The explicit empty cookie overrides the default, which would send Ada's token.
  expect(await handOver(`${pemmo}/a`, '')).toEqual({ status: 302, location: `${pemmo}/a`, cookie: undefined });
  for (const to of ['https://evil.test', pemmo.replace('pemmo', 'public'), 'http://pemmo.localhost:1', '/a']) {
    expect((await handOver(to)).status).toBe(400);
  }
});
