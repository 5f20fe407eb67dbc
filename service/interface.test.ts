import { expect, it } from 'vitest';
import families from './interface.json';
import { routes } from './service';

/**
 * The routes that clients call, with the right that each requires. An empty text means that the handler checks it. Route families
 * that are complete are listed by name.
 */
const whole = [
  'accesses',
  'activities',
  'authentication',
  'automations',
  'backgrounds',
  'calendar',
  'elements',
  'entries',
  'exports',
  'files',
  'filters',
  'forms',
  'groups',
  'imports',
  'lists',
  'notifications',
  'oauth',
  'organizations',
  'other',
  'recurrence',
  'reminders',
  'sync',
  'tags',
  'templates',
  'users',
  'views',
  'webhooks',
  'workspaces',
] as const;

const shapeOf = (endpoint: string) => endpoint.replace(/:\w+/g, ':');
const built = new Map(routes.map(({ method, path, access }) => [shapeOf(`${method} ${path}`), access]));

it.each(whole)('all routes of "%s" exist, and require the rights that clients expect', (family) => {
  const isOffered = ([route, access]: [string, string]) => {
    const given = built.get(shapeOf(route));
    return given !== undefined && (access === '' || access === given);
  };
  expect(Object.entries(families[family]).filter((wanted) => !isOffered(wanted))).toEqual([]);
});
