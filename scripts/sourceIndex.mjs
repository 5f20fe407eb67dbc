// Collects what the page's code provides for templates: directives with their attributes, and the names that controllers add to scopes.
import { basename, dirname, join } from 'node:path';
import { parseSync } from 'vite';

export const toCamelCase = (name) => name.replace(/-(\w)/g, (_, letter) => letter.toUpperCase());

const WORTH_PARSING =
  /\b(expose|Object\.assign|component|directive|template|templateUrl|controllerAs|tavgular\w*Bindings|\$eval)\b|[sS]cope\.[\w$]+ =/;
/** Value controls and field editors name their scope variable `control` or `editor`. */
const SCOPE_VARIABLE = /scope|^(control|editor)$/i;
const TOOLKIT = /[\\/]src[\\/](framework|shared|sdk)[\\/]|[\\/]contracts\b|[\\/]binding[\\/](screen|scopeEnd|observableValue)\.ts$/;

export function walk(node, visit) {
  if (Array.isArray(node)) {
    for (const child of node) walk(child, visit);
  } else if (node?.type) {
    visit(node);
    for (const key in node) if (typeof node[key] === 'object') walk(node[key], visit);
  }
}

const unwrap = (node) => (/^(TSAs|TSSatisfies|TSNonNull|Parenthesized)Expression$/.test(node?.type) ? unwrap(node.expression) : node);
const nameOf = (node) => node?.name ?? node?.value ?? node?.property?.name;
const textOf = (node) => (node?.type === 'TemplateLiteral' && node.expressions.length === 0 ? node.quasis[0].value.cooked : node?.value);
const propertiesOf = (node) => unwrap(node)?.properties?.filter(({ key, computed }) => key && !computed) ?? [];

/** Reads a file. `isOpen` is true if it adds names to a scope that are not written out, or shares the parent's scope. */
function readSource({ path, text }) {
  const source = { path, text, names: new Set(), locals: new Set(), bindings: new Map(), registered: [], slots: [], inline: [] };
  source.imports = [...text.matchAll(/^import (?!type )[^;]*?from '(\.[^']+)'/gm)].map(([, target]) => join(dirname(path), `${target}.ts`));
  if (!WORTH_PARSING.test(text) || TOOLKIT.test(path)) return source;

  const hasRegisteringHelper = /\.(component|directive)\(\s*\w/.test(text);
  const constants = new Map();
  const filled = [];
  const addBindings = (config) => {
    for (const { key, value } of propertiesOf(config)) {
      const [, kind, attribute] = /^\??([&@=<$!*]+)\??(.*)$/.exec(textOf(value) ?? '') ?? [];
      if (kind) source.bindings.set(attribute || nameOf(key).replace(/\$+$/, ''), { isExpression: kind !== '@' && kind !== '!' });
    }
  };

  function readCall({ callee, arguments: [first, ...rest] }) {
    const name = nameOf(callee);
    if (name === 'component' || name === 'directive') source.registered.push(textOf(first));
    if (hasRegisteringHelper && callee.type === 'Identifier' && /^[a-z]+[A-Z]/.test(first?.value)) source.registered.push(first.value);
    if (name === 'expose' || (name === 'assign' && SCOPE_VARIABLE.test(text.slice(first.start, first.end)))) filled.push(...rest);
    if (/^tavgular\w*Bindings$/.test(name)) addBindings(rest[1]);
  }

  function readProperty({ key, value }) {
    const name = nameOf(key);
    source.locals.add(name);
    if (name === 'controllerAs') source.names.add(textOf(value));
    if (name === 'template' && typeof textOf(value) === 'string') source.inline.push({ html: textOf(value), start: value.start + 1 });
    if (name === 'transclude') source.slots.push(...propertiesOf(value).map((slot) => String(textOf(slot.value)).replace('?', '')));
    if (name === 'scope' || name === 'bindings') addBindings(value);
    if (name === 'scope') for (const binding of propertiesOf(value)) source.names.add(nameOf(binding.key));
  }

  walk(parseSync(path, text).program, (node) => {
    if (node.type === 'CallExpression') readCall(node);
    if (node.type === 'Property' && !node.computed) readProperty(node);
    if (node.type === 'VariableDeclarator' && node.id.name) constants.set(node.id.name, constants.has(node.id.name) ? null : node.init);
    const target = node.type === 'AssignmentExpression' && node.left.object && node.left;
    if (target && SCOPE_VARIABLE.test(text.slice(target.object.start, target.object.end))) {
      if (target.computed) source.isOpen = true;
      else source.names.add(nameOf(target));
    }
  });

  while (filled.length > 0) {
    const values = unwrap(filled.pop());
    if (values?.type === 'Identifier') filled.push(constants.get(values.name));
    else if (values?.type === 'CallExpression' && /^tavgular\w*Bindings$/.test(nameOf(values.callee))) filled.push(values.arguments[2]);
    else if (values?.type !== 'ObjectExpression') source.isOpen = true;
    else {
      for (const { key, computed, argument } of values.properties) {
        if (argument || computed) filled.push(argument);
        else source.names.add(nameOf(key));
      }
    }
  }
  return source;
}

export function indexSources(files) {
  const sources = new Map(files.filter(({ path }) => !/[\\/]testing\b/.test(path)).map((file) => [file.path, readSource(file)]));
  const all = [...sources.values()];
  const wordsOf = (text) => text.match(/[\w$]+(?:-\w+)*/g) ?? [];
  const allWords = new Set(all.filter(({ path }) => !/[\\/]src[\\/]sdk[\\/]/.test(path)).flatMap(({ text }) => wordsOf(text)));

  /** Includes imported files, because a controller can be split over several files. */
  function withImports(source) {
    const family = new Set([source]);
    for (const { imports } of family) {
      for (const path of imports) if (sources.has(path) && !TOOLKIT.test(path)) family.add(sources.get(path));
    }
    return [...family];
  }

  /** If not all names are written out, accepts every word in the page's code, which still finds misspellings. */
  function scopeOf(owners) {
    const family = owners.flatMap(withImports);
    const isOpen = family.some((source) => source.isOpen) || !family.some(({ names }) => names.size > 0);
    return (name) => (isOpen ? allWords.has(name) : family.some(({ names }) => names.has(name)));
  }

  const directives = new Map();
  for (const source of all.filter(({ registered }) => registered.length > 0)) {
    const family = withImports(source);
    const words = new Set(family.flatMap(({ text }) => wordsOf(text)));
    const directive = {
      words,
      bindings: new Map(family.flatMap(({ bindings }) => [...bindings])),
      locals: new Set(family.flatMap(({ locals }) => [...locals])),
      // only a directive without an isolate scope can provide names for the elements inside it
      lends: (name) =>
        /\.directive\(|\$transclude\b/.test(source.text) &&
        family.some(({ names, isOpen }) => names.has(name) || (isOpen && words.has(name))),
    };
    for (const name of source.registered) directives.set(name, [...(directives.get(name) ?? []), directive]);
  }

  const markers = new Set(
    all.flatMap(({ text }) => text.match(/(?<=['[])[a-z]+(-[a-z]+){2,}(?=['=\]])|(?<=closest\('\[)[a-z-]+(?=\])/g) ?? []),
  );
  const ownersByKey = new Map();
  for (const source of all) {
    for (const [, key] of source.text.matchAll(/'(\/[\w./-]+?)(?:\.html)?'/g))
      ownersByKey.set(key, [...(ownersByKey.get(key) ?? []), source]);
  }

  return {
    directives,
    isWord: (name) => allWords.has(name),
    /** Returns whether code finds the attribute by a selector or by its literal name, or whether it is a drag handle. */
    isMarker: (name) => markers.has(name) || name.endsWith('-item-handle'),
    slots: new Set(all.flatMap(({ slots }) => slots)),
    inlineTemplates: all.flatMap((source) => source.inline.map((inline) => ({ ...source, ...inline, isOnScope: scopeOf([source]) }))),
    /** Returns a function for the scope of a template. The files that contain the template's key provide its names. */
    scopeOfTemplate(path) {
      const key = path.replaceAll('\\', '/').replace(/^.*?\/templates\/|\.html$/g, '');
      const owners = [`/templates/${key}`, `/${key}`].flatMap((candidate) => ownersByKey.get(candidate) ?? []);
      // a template that is not used yet has no scope to compare with
      if (owners.length === 0 && !allWords.has(basename(key))) return () => true;
      // ignore the router, which names templates whose controllers are in other files
      return scopeOf(owners.filter((owner) => !/[\\/]router[\\/]/.test(owner.path)));
    },
  };
}
