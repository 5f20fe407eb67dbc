import { expect, test } from 'vitest';
import { editionOfHost, isEditionUrl, moveToSubdomain } from './hosts';

test('the first label of the host determines the edition', () => {
  const hosts = ['pemmo.localhost:4300', 'localhost:4300', 'public.localhost', 'pemmox.tavrin.test'];
  expect(hosts.map((host) => editionOfHost(host).type)).toEqual(['pemmo', 'fendra', 'fendra', 'fendra']);
});

test.each([
  ['http://localhost:4300', 'http://localhost:4300/c/fendra?v=1', 'pemmo', 'http://pemmo.localhost:4300/c/fendra?v=1'],
  ['http://pemmo.localhost:4300', 'http://pemmo.localhost:4300/c/a', 'fendra', 'http://localhost:4300/c/a'],
  ['http://127.0.0.1:4300', 'http://127.0.0.1:4300', 'public', 'http://public.localhost:4300'],
  ['https://pemmo.tavrin.test', 'https://public.tavrin.test/f/a', 'fendra', 'https://fendra.tavrin.test/f/a'],
  ['https://fendra.tavrin.test', 'https://fendra.other.test/a', 'public', 'https://fendra.other.test/a'],
  ['http://localhost:4300', 'http://localhost:9000/a', 'public', 'http://localhost:9000/a'],
])('on %s, %s moves to the subdomain %s as %s', (server, url, subdomain, moved) => {
  expect(moveToSubdomain(url, subdomain, server)).toBe(moved);
});

test.each([
  ['http://localhost:4300/a', true],
  ['http://fendra.localhost:4300', true],
  ['http://public.localhost:4300', false],
  ['http://other.localhost:4300', false],
  ['http://pemmo.localhost:4301', false],
  ['https://pemmo.localhost:4300', false],
  ['http://localhost:4300@evil.test', false],
  ['', false],
])('%s is a page of an edition: %s', (url, isOne) => {
  expect(isEditionUrl(url, 'http://corvano.localhost:4300')).toBe(isOne);
});
