/*
 * Checks the built API documentation data, the JSON renderer and the menu search against the real
 * data and templates. Several tests collect offenders into a list and expect it to be empty, so a
 * failure prints the culprits themselves.
 */
import { describe, expect, it } from 'vitest';
import { apiDocumentationData, builtins, findType } from './data/build';
import { renderJson } from './data/html';
import { searchMenu } from './menu';

const { groups, types, typeLookup } = apiDocumentationData;
const routes = groups.flatMap((group) => group.routes);
/**
 * Parsing as HTML drops the tags and decodes the entities, so rendered code can be compared as
 * plain text. It needs a test environment with a DOM.
 */
const textOf = (html: string) => new DOMParser().parseFromString(html, 'text/html').body.textContent;

describe('the documentation data', () => {
  it('has unique keys wherever the pages track rows by them', () => {
    // Keys must be unique within each inner list, not across lists. The fixed words stand beside
    // the ids because they are used as keys next to them.
    const keyLists = [
      [...groups.map(({ id }) => id), 'overview', 'type'],
      ...groups.flatMap((group) => [[...group.routes.map(({ id }) => id), 'overview'], group.routes.map(({ title }) => title)]),
      ...routes.flatMap(({ responses, parameters = [] }) => [
        responses.map(({ statusCode }) => statusCode),
        parameters.map(({ name }) => name),
      ]),
      ...types.map((type) => (type.type === 'enum' ? type.content.map(({ value }) => value) : [])),
    ];
    expect(keyLists.filter((keys) => new Set(keys).size !== keys.length)).toEqual([]);
  });

  it('finds a type by its id and its name, and by nothing else', () => {
    // The lookup holds positions in the list of types, counted from 0: with 45 types, the last is
    // 44. Adding or moving a type shifts these numbers.
    expect([types.length, typeLookup.AllId, typeLookup.kelbroerror, typeLookup.Webhook]).toEqual([45, 3, 6, 44]);
    // A wrong case must not match, and neither must "constructor", which a plain object would find
    // on its prototype.
    for (const name of ['ALLID', 'number', 'constructor']) expect(findType(apiDocumentationData, name)).toBeUndefined();
    const parameterTypes = routes.flatMap(({ parameters = [] }) => parameters.map(({ type }) => type));
    expect(parameterTypes.filter((type) => !builtins.includes(type) && !findType(apiDocumentationData, type))).toEqual([]);
  });

  it('leaves members without an example out of rendered examples', () => {
    const { request } = routes.find(({ id }) => id.endsWith('activities-sync'))!;
    // The 0 and the empty object have to survive, since they are real examples and not absent
    // ones.
    expect(JSON.parse(textOf(request.data!.exampleRendered!))).toEqual({ limit: 100, filter: 0, watermark: {} });
    expect(textOf(routes[0].responses[0].data!.exampleRendered!).trim()).toBe('{}');
  });

  it('covers all links on the overview pages', () => {
    const pages = import.meta.glob<string>('/templates/lazy-modules/tavrin.apiDocumentation/pages/**/*.html', {
      eager: true,
      query: '?raw',
      import: 'default',
    });
    const names = Object.keys(pages).map((path) => path.replace(/^.*\/pages\/|\.html$/g, ''));
    const targets = [
      ...names,
      ...names.map((name) => name.replace('api-documentation-', 'overview/')),
      ...types.map(({ id }) => `type/${id}`),
      ...groups.flatMap((group) => group.routes.map(({ id }) => `${group.id}/${id}`)),
    ];
    // Each match fills one of the two groups, depending on whether it is an href or an openPage
    // call.
    const links = [
      ...Object.values(pages)
        .join()
        .matchAll(/href="\/docs\/api\/([^"]+)|openPage\('([^']+)/g),
    ].map(([, url, id]) => url ?? id);
    // Proves that the pattern finds links at all; with an empty list the next check would pass
    // without testing anything.
    expect(links).toContain('type/filtertermmodus');
    expect(links.filter((link) => !targets.includes(link))).toEqual([]);
  });
});

it('renderJson marks keys, strings and numbers, and reads as the document', () => {
  // Quotes, a colon and markup characters inside key and text would trip a highlighter that splits
  // in the wrong places or forgets to escape.
  const value = { 'a": <b>': 'x: "1" & <i>', n: -1.5e21, none: null };
  const html = renderJson(value);
  expect(JSON.parse(textOf(html))).toEqual(value);
  // Three keys, one string and one number in document order; null gets no mark.
  expect(html.match(/hljs-\w+/g)).toEqual(['hljs-attr', 'hljs-string', 'hljs-attr', 'hljs-number', 'hljs-attr']);
});

it.each([
  ['COMMENT', { Activity: ['Create workspace comment', 'Create list comment'] }],
  ['Elementcategories', {}],
  ['errors', { Overview: ['Errors'] }],
  [
    '!e',
    {
      'Data Types': [
        'ID',
        'ShortID',
        'UUID',
        'AllId',
        'Activity',
        'MinNotification',
        'Notification',
        'Background',
        'List',
        'ListVisibility',
      ],
    },
  ],
])('searchMenu matches titles only: %s', (query, expected) => {
  // For "!e" the data is cut down to keep the expectation short. The titles it expects all lack
  // the letter e, in either case.
  const data =
    query === '!e' ? { ...apiDocumentationData, groups: [], types: types.filter(({ id }) => !id.includes('bulk')) } : apiDocumentationData;
  const sections = searchMenu([{ id: 'errors', title: 'Errors' }], data, query);
  // A section without hits would appear here with an empty list, so this also checks that such
  // sections are left out.
  expect(Object.fromEntries(sections.map(({ title, rows }) => [title, rows.map((row) => row.title)]))).toEqual(expected);
});
