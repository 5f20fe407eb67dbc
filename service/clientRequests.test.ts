import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { routes } from './service';

const source = join(import.meta.dirname, '../src');
const files = readdirSync(source, { recursive: true, encoding: 'utf8' }).filter((name) => /(?<!\.test)\.ts$/.test(name));

/** `tavrinFetch.get('a/b')`, `TavrinRest.put(path`a/${b}`, …)`, `tavrinFetch.post(tavrinFetch.buildUrl('a/:b', …))` */
const calls =
  /\b(?:tavrinFetch\w*|TavrinRest)\s*\.(?<method>get|post|put|delete)(?:<[^()]*>)?\(\s*(?:(?:tavrinFetch\.)?buildUrl\(\s*|path)?(?<quote>['`])(?<path>[^'`\s]+)\k<quote>/g;
/** Finds URL templates whose HTTP method is unknown, so that any method is accepted. */
const templates = /\bbuildUrl\(\s*(?<quote>['`])(?<path>[^'`\s]+)\k<quote>/g;

/** Replaces dynamic parts by a wildcard for a single segment. At the end of a path, it matches any number of segments. */
const shapeOf = (path: string) =>
  path
    .replace(/\?.*|^\/|\/$/g, '')
    .replace(/\$\{[^}]*\}$/, '*')
    .replace(/\$\{[^}]*\}|:\w+/g, ':');

it('handles all requests whose URL occurs in the code of the client', () => {
  const asked = new Set<string>();
  for (const file of files) {
    // URLs in comments are only examples
    const text = readFileSync(join(source, file), 'utf8').replace(/^\s*(\/\*\*|\*|\/\/).*$/gm, '');
    for (const { groups } of text.matchAll(calls)) asked.add(`${groups!.method.toUpperCase()} ${shapeOf(groups!.path)}`);
    for (const { groups } of text.matchAll(templates)) asked.add(`\\w+ ${shapeOf(groups!.path)}`);
  }
  expect(asked.size).toBeGreaterThan(200);

  const built = routes.map(({ method, path }) => `${method} ${path.replace(/^\/api\/\w+\//, '')}`);
  const isHandled = (request: string) => {
    const pattern = new RegExp(`^${request.replaceAll(':', '[^/]+').replace('*', '.*')}$`);
    return built.some((url) => pattern.test(url));
  };
  const missing = [...asked].filter((request) => !isHandled(request)).map((request) => request.replace('\\w+', 'ANY'));
  expect(missing).toEqual([]);
});
