// Compares templates with their code: elements and attributes must be registered, and names must be on the scope. A comment in the
// template can declare names that the check cannot find: `<!-- scope: a, b$ -->`.
import { basename } from 'node:path';
import { Parser } from 'htmlparser2';
import { indexSources, toCamelCase } from './sourceIndex.mjs';

const HTML_ATTRIBUTE =
  /^(aria-.*|data-.*|class|id|style|title|role|tabindex|hidden|inert|lang|dir|draggable|spellcheck|contenteditable|autofocus|name|href|target|rel|download|accept-charset|http-equiv|(stroke|fill|stop|clip|font|text|marker|dominant|vector|pointer|shape)-.*)$/;
const LIBRARY_ATTRIBUTE =
  /^(ng-(attr|on|prop)-.+|ng-(if|show|hide|repeat(-start|-end)?|switch(-when|-default)?|class(-odd|-even)?|style|bind(-html|-template)?|model(-options)?|init|include|transclude|controller|form|ref|cloak|non-bindable|src|srcset|href|options|value|disabled|checked|readonly|required|selected|open|pattern|m(in|ax)(length)?|step|trim|list|(true|false)-value|change|submit|(dbl)?click|focus|blur|copy|cut|paste|key(up|down|press)|mouse(up|down|over|out|move|enter|leave))|translate(-(values?|attr|default|compile|cloak|sanitize-strategy)(-.+)?)?|ui-(view|state(-.+)?|sref(-opts|-active|-active-eq)?))$/;
const LIBRARY_ELEMENT = /^(ng-(transclude|include|switch|form)|ui-view)$/;
/** Library attributes that contain text. */
const LIBRARY_TEXT =
  /^(ng-(attr-.+|switch-when|transclude|controller|form|ref|src|srcset|href|pattern|bind-template|options)|translate(-(default|sanitize-strategy|(value|attr)-.+))?|ui-(view|sref.*))$/;
/** Names that are available on every scope, and keywords of expressions. Names of AngularJS start with `$` and are not checked. */
const EVERYWHERE = new Set(
  'true false null undefined this index$ first$ last$ middle$ isOnMobile isOnMobilePhone isOnTablet isInsideElectron ecMapReady$ appConfig'.split(
    ' ',
  ),
);
const REPEAT = /^\s*([\w$]+|\(.*?\))\s+(?:in|of)\s+(.*?)(?:\s+as\s+([\w$]+))?(?:\s+track\s+by\s+(.*))?\s*$/s;

const withoutStrings = (expression) => expression.replace(/'(?:\\.|[^'\\])*'|"(?:\\.|[^"\\])*"/g, '0');

/** Returns the names that an expression reads from the scope, without members, keys, filters and the contents of strings. */
export function rootNames(expression) {
  const code = withoutStrings(expression);
  return [...code.matchAll(/(?<![\w$])[a-zA-Z_][\w$]*/g)].flatMap(({ 0: name, index }) => {
    const before = code.slice(0, index).trimEnd();
    const isKey = /[{,]$/.test(before) && /^\s*:/.test(code.slice(index + name.length));
    return isKey || /(\.|(?<!\|)\|)$/.test(before) ? [] : name;
  });
}

/** Removes the parameters of all calls and the other parentheses, from the inside out. */
function withoutParameters(code) {
  const shorter = code.replace(/([\w$])\([^()]*\)/g, '$1').replace(/(?<![\w$])\(([^()]*)\)/g, ' $1 ');
  return shorter === code ? code : withoutParameters(shorter);
}

/** Returns an observable that an expression uses in place of its value, or nothing. It may be passed to a function, as in `save(item$)`. */
const findUnreadObservable = (expression) =>
  withoutParameters(withoutStrings(expression)).match(/(?<![\w$])\w+\$(?![\w$]|\.(getValue|setValue|modify)\b|\s*=[^=])/)?.[0];

/** Parses a template into a tree of elements with their attributes and direct texts. */
function parseTemplate(html) {
  const root = { tag: '', attributes: [], texts: [], children: [] };
  const open = [root];
  const parser = new Parser({
    onopentagname(tag) {
      const element = { tag, index: parser.startIndex, attributes: [], texts: [], children: [] };
      open.at(-1).children.push(element);
      open.push(element);
    },
    onattribute: (name, value) => open.at(-1).attributes.push({ name, value, index: parser.startIndex }),
    ontext: (value) => open.at(-1).texts.push({ value, index: parser.startIndex }),
    onclosetag: () => open.pop(),
  });
  parser.end(html);
  return root;
}

const declaredIn = (html, label) =>
  [...html.matchAll(new RegExp(`<!--\\s*${label}:(.*?)-->`, 'gs'))].flatMap(([, list]) => list.match(/[\w$-]+/g) ?? []);

/** Returns the faults of a template as `[index, message]`. `isOnScope` tells whether the template's controller provides a name. */
function checkTemplate(html, isOnScope, { directives, isMarker, isWord, slots, styles, stateNames }) {
  const faults = [];

  /** `around` contains the directives of the parent elements, and `locals` the names that those define. */
  function visit({ tag, index, attributes, texts, children }, around, outerLocals) {
    const own = [tag, ...attributes.map(({ name }) => name)].flatMap((name) => directives.get(toCamelCase(name)) ?? []);
    const isCustom = tag.includes('-') && !LIBRARY_ELEMENT.test(tag);
    const isSlot = slots.has(toCamelCase(tag));
    const isUnknown = isCustom && !isSlot && !directives.has(toCamelCase(tag)) && !styles.has(tag);
    if (isUnknown) faults.push([index, `no component is registered for <${tag}>.`]);

    const locals = new Set(outerLocals);
    const expressions = [];
    const addInterpolations = ({ value, index: at }) => {
      for (const [, code] of value.matchAll(/\{\{(.*?)\}\}/gs)) expressions.push({ code, at, readers: [], isPlain: true });
    };
    texts.forEach(addInterpolations);

    for (const attribute of attributes) {
      const { name, value, index: at } = attribute;
      const key = toCamelCase(name);
      const isLibrary = LIBRARY_ATTRIBUTE.test(name);
      // a component also reads the attributes of its slots
      const readers = [...own, ...(isSlot ? around : [])].filter(
        ({ words, bindings }) => bindings.has(key) || words.has(key) || words.has(`${key}$`) || words.has(name),
      );
      const isNative = HTML_ATTRIBUTE.test(name) || !(isCustom || name.includes('-'));
      if (!(isLibrary || isNative || directives.has(key) || readers.length > 0 || styles.has(`[${name}`) || isMarker(name) || isUnknown)) {
        faults.push([at, `nothing reads the attribute "${name}" of <${tag}>.`]);
      }
      const state = name === 'ui-sref' && value.match(/^\w[\w.-]*/)?.[0];
      if (state && !stateNames.has(state)) faults.push([at, `"${state}" is not a state.`]);

      const repeat = /repeat|^tav-for/.test(name) && value.match(REPEAT);
      const instruction = own.map(({ bindings }) => bindings.get(key)).find(Boolean);
      if (value.includes('{{')) addInterpolations(attribute);
      else if (repeat) {
        for (const local of `${repeat[1]} ${repeat[3] ?? ''}`.match(/[\w$]+/g)) locals.add(local).add(local.replace(/\$$/, ''));
        expressions.push({ code: repeat[2], at, readers: [], isPlain: isLibrary });
      } else if (
        isLibrary
          ? !LIBRARY_TEXT.test(name)
          : instruction
            ? instruction.isExpression
            : !isNative && ((name.startsWith('tav-') && name !== 'tav-switch-when') || /\w[$(]/.test(value))
      ) {
        for (const [, local] of value.matchAll(/(?:^|;)\s*([\w$]+)\s*=(?!=)/g)) locals.add(local);
        // a directive may evaluate its attribute with its own locals
        if (isLibrary || !isUnknown)
          expressions.push({
            code: value,
            at,
            readers: isLibrary ? [] : [...readers, ...(directives.get(key) ?? [])],
            isPlain: isLibrary && name !== 'ng-init',
          });
      }
      if (/^tav-(?!model|ref)/.test(name) && value.includes('$.getValue()')) {
        faults.push([at, `"${name}" reads observables itself: leave out ".getValue()".`]);
      }
    }

    const providers = [...around, ...own];
    for (const { code, at, readers, isPlain } of expressions) {
      const unread = isPlain && findUnreadObservable(code);
      if (unread) faults.push([at, `"${unread}" is an observable. Write ${unread}.getValue(), or a tav- attribute, which follows it.`]);
      for (const [member] of withoutStrings(code).matchAll(/(?<=[\w$)\]]\??\.)[a-z_][\w$]*/gi)) {
        if (!isWord(member)) faults.push([at, `no code has a member "${member}".`]);
      }
      for (const name of rootNames(code)) {
        const isLocal = locals.has(name) || readers.some(({ locals: given }) => given.has(name));
        if (EVERYWHERE.has(name) || isLocal || isOnScope(name) || providers.some(({ lends }) => lends(name))) continue;
        faults.push([at, `"${name}" is not on the scope. If an outer scope has it, say so: <!-- scope: ${name} -->`]);
      }
    }
    for (const child of children) visit(child, providers, locals);
  }

  visit(parseTemplate(html), [], declaredIn(html, 'scope'));
  return faults;
}

/** Returns all faults in template files and inline templates. All three lists contain `{ path, text }`. */
export function findTemplateFaults({ sources, templates, styleSheets, at }) {
  const index = indexSources(sources);
  const stateFile = sources.find(({ path }) => basename(path) === 'stateNames.ts')?.text ?? '';
  const project = {
    ...index,
    stateNames: new Set([...stateFile.matchAll(/([\w.-]+)'?: true/g)].map(([, name]) => name)),
    // elements and attributes that are only used for styling
    styles: new Set(styleSheets.flatMap(({ text }) => text.match(/\[[a-z-]+|(?<=^|[\s,>+~(])[a-z]+(-[a-z]+)+(?=[^;{}]*\{)/g) ?? [])),
  };

  const faults = [];
  for (const { path, text } of templates) {
    for (const [position, message] of checkTemplate(text, index.scopeOfTemplate(path), project))
      faults.push(`${at(path, text, position)}: ${message}`);
  }
  for (const { path, text, html, start, isOnScope } of index.inlineTemplates) {
    for (const [position, message] of checkTemplate(html, isOnScope, project))
      faults.push(`${at(path, text, start + position)}: ${message}`);
  }
  return [...new Set(faults)];
}
