/*
 * Converts the short notation for types, parameters and routes into the records that the
 * documentation pages show, once, while the module loads. Shapes are resolved recursively by
 * `toDefinition`, which carries an example along with the structure; its result feeds the rendered
 * samples and, through `schemaOf`, the JSON schemas of responses. Types refer to each other by
 * name, and `typeLookup` leads from a name to a record. A type or parameter name that the notation
 * does not define throws during loading, so a typing error stops the whole module.
 */
import { escapeHtml } from '../../shared/utils/html';
import type {
  ApiDocumentationData,
  ApiDocumentationDefinition,
  ApiDocumentationField,
  ApiDocumentationParameter,
  ApiDocumentationRequest,
  ApiDocumentationResponse,
  ApiDocumentationRoute,
  ApiDocumentationType,
} from '../contracts';
import { inline, paragraphs, renderJson } from './html';
import { type Fields, type RouteNotation, type Shape, Success, type TypeNotation } from './notation';
import { parameters } from './parameters';
import { routeNotations } from './routes';
import { typeNotations } from './types';

export const builtins = ['string', 'number', 'boolean', 'object'];

const toHeaders = (headers: Record<string, string>) => Object.entries(headers).map(([name, value]) => ({ name, value }));

function notationOf(name: string): TypeNotation {
  if (!typeNotations[name]) throw new Error(`The API documentation has no type "${name}".`);
  return typeNotations[name];
}

/**
 * The type's own example comes first, then the first member of an enum, then an example put
 * together from the shape. A type that contains itself needs its own example here, as this
 * function and `toDefinition` would otherwise call each other without end.
 */
function exampleOfType(name: string): unknown {
  const notation = notationOf(name);
  return notation.example ?? ('members' in notation ? notation.members[0][0] : toDefinition(notation.is).example);
}

function toFields(fields: Fields): ApiDocumentationField[] {
  return Object.entries(fields).map(([key, [shape, description, example]]) => {
    const value = toDefinition(shape, example);
    // A trailing `?` marks a key as optional and is cut off: `parentUUID?` becomes `parentUUID`
    // with `required: false`.
    return { key: key.replace(/\?$/, ''), value, example: value.example, description: inline(description), required: !key.endsWith('?') };
  });
}

function toDefinition(shape: Shape, ownExample?: unknown): ApiDocumentationDefinition {
  // Tests for `undefined` and not for falsy values, so `null`, `false` and 0 count as examples.
  const exampleOr = (derived: unknown) => (ownExample === undefined ? derived : ownExample);
  const arrayOf = (item: Shape): ApiDocumentationDefinition => {
    const content = toDefinition(item);
    // `Activity[]` gets a sample with one item. An item without an example gives `[]`, because
    // `[undefined]` would be rendered as `[null]`.
    return { type: 'array', content, example: exampleOr(content.example === undefined ? [] : [content.example]) };
  };
  if (Array.isArray(shape)) return arrayOf(shape[0]);
  if (typeof shape !== 'string') {
    const content = toFields(shape);
    return { type: 'object', content, example: exampleOr(Object.fromEntries(content.map(({ key, example }) => [key, example]))) };
  }
  if (shape.endsWith('[]')) return arrayOf(shape.slice(0, -2));
  // Without an example the value is `undefined`, and `JSON.stringify` leaves such a key out of the
  // sample of its object.
  if (builtins.includes(shape)) return { type: 'builtin', content: shape, example: ownExample };
  return { type: 'ref', content: shape, example: exampleOr(exampleOfType(shape)) };
}

function schemaOf(definition: ApiDocumentationDefinition): object {
  switch (definition.type) {
    case 'builtin':
      return { type: definition.content };
    case 'array':
      return { type: 'array', items: schemaOf(definition.content) };
    case 'object':
      return { type: 'object', properties: Object.fromEntries(definition.content.map(({ key, value }) => [key, schemaOf(value)])) };
    // References are written out in place, so a type that is used in a JSON response must not
    // contain itself.
    case 'ref': {
      const notation = notationOf(definition.content);
      if (!('members' in notation)) return schemaOf(toDefinition(notation.is));
      const values = notation.members.map(([value]) => value);
      // new error codes can be added without notice
      return definition.content === 'ErrorCode'
        ? { anyOf: [{ type: 'string' }, { enum: values }] }
        : { type: typeof values[0], enum: values };
    }
  }
}

function toType(title: string): ApiDocumentationType {
  const notation = notationOf(title);
  const example = exampleOfType(title);
  const common = {
    id: title.toLowerCase(),
    title,
    description: paragraphs([notation.description]),
    example,
    exampleRendered: renderJson(example),
  };
  if ('members' in notation) {
    const content = notation.members.map(([value, description]) => ({ value: String(value), description: inline(description) }));
    return { ...common, type: 'enum', content };
  }
  if (typeof notation.is !== 'string') return { ...common, type: 'object', content: toFields(notation.is) };
  return { ...common, type: builtins.includes(notation.is) ? 'builtin' : 'ref', content: notation.is };
}

function toBody(shape: Shape): ApiDocumentationDefinition {
  const definition = toDefinition(shape);
  return { ...definition, exampleRendered: renderJson(definition.example) };
}

function toJsonResponse(shape: Shape): Omit<ApiDocumentationResponse, 'statusCode'> {
  const data = toBody(shape);
  const schema = renderJson({ $schema: 'http://json-schema.org/draft-07/schema#', ...schemaOf(data) }, 2);
  return { headers: toHeaders({ 'Content-Type': 'application/json' }), schema, data };
}

/**
 * Built once and spread into the error responses of the routes, which therefore share its
 * `headers` and `data` objects; treat them as read-only. It runs while the module loads, so
 * `builtins` and `toHeaders` have to be defined above it.
 */
const errorResponse = toJsonResponse({ error: ['KelbroError', 'What went wrong.'] });

function toSuccess(returns: RouteNotation['returns']): ApiDocumentationResponse {
  if (!(returns instanceof Success)) return { statusCode: '200', ...toJsonResponse(returns) };
  return { statusCode: String(returns.statusCode), headers: toHeaders(returns.headers), body: paragraphs([returns.description]) };
}

function toRequest(method: string, { body, rawBody }: RouteNotation): ApiDocumentationRequest {
  // `rawBody` wins over `body`. With neither, the record has just the method.
  if (!rawBody) return { method, ...(body && { data: toBody(body) }) };
  return {
    method,
    headers: toHeaders({ 'Content-Type': rawBody.contentType }),
    body: `<pre><code>${escapeHtml(rawBody.text)}</code></pre>\n`,
  };
}

function toParameter(name: string): ApiDocumentationParameter {
  if (!parameters[name]) throw new Error(`The API documentation has no parameter "${name}".`);
  return { name, ...parameters[name] };
}

function toRoute(notation: RouteNotation): ApiDocumentationRoute {
  const { id, call, title, description, query = [], returns } = notation;
  // The notation needs a single space between method and path, and no slash at the start of the
  // path, since `/api/v1/` is put before it.
  const [method, path] = call.split(' ');
  const inPath = [...path.matchAll(/\{(\w+)\}/g)].map(([, name]) => name);
  const names = [...inPath, ...query];
  // A path with parameters can point at something that does not exist, so 404 joins the defaults:
  // `lists/{listAllId}` gets 400, 401, 403, 404 and 500, `users/me` the same without 404. An empty
  // `errors` array is kept, as `??` replaces just a missing one.
  const errors = notation.errors ?? (inPath.length ? [400, 401, 403, 404, 500] : [400, 401, 403, 500]);
  return {
    href: `/api/v1/${path}`,
    description: paragraphs(description),
    responses: [toSuccess(returns), ...errors.map((status) => ({ statusCode: String(status), ...errorResponse }))],
    ...(names.length > 0 && { parameters: names.map(toParameter) }),
    title,
    request: toRequest(method, notation),
    id,
  };
}

const types = Object.keys(typeNotations).map(toType);

/**
 * The `id` of a group is derived from its title: `Calendar Synchronization` gives
 * `calendar-synchronization`, so a new title also means a new `id`.
 */
export const apiDocumentationData: ApiDocumentationData = {
  title: 'Tavrin',
  groups: Object.entries(routeNotations).map(([title, routes]) => ({
    routes: routes.map(toRoute),
    title,
    id: title.toLowerCase().replaceAll(' ', '-'),
  })),
  types,
  typeLookup: Object.fromEntries(types.flatMap(({ id, title }, index) => [[id, index] as const, [title, index] as const])),
};

/** The name comes from the URL, so it can be anything, including "constructor". */
export const findType = ({ types, typeLookup }: ApiDocumentationData, name: string): ApiDocumentationType | undefined =>
  Object.hasOwn(typeLookup, name) ? types[typeLookup[name]!] : undefined;
