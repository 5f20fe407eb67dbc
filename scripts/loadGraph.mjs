// Finds everything that a source file loads besides its imports: templates, style sheets, and the files of a lazy folder. Used by the build
// (`viteLoading.ts`) and by the check (`checkLoading.mjs`).
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { basename, dirname, join, relative, resolve } from 'node:path';

export const DIALOGS = 'tavrin.dialogs';

const KEY = /['"`](\/(?:templates|lazy-modules|apps\/[\w-]+\/templates)\/[\w./-]*)(['"`]|\$\{)/g;
export const REGISTRATION = /\.(factory|constant|provider|component|directive|controller|filter|decorator)\(\s*'([^']+)'/g;

/** Returns all files in a folder and its subfolders, sorted. */
export const filesBelow = (folder) =>
  existsSync(folder)
    ? readdirSync(folder, { recursive: true, withFileTypes: true })
        .filter((entry) => entry.isFile())
        .map((entry) => join(entry.parentPath, entry.name))
        .sort()
    : [];

/**
 * Replaces comments by spaces, so that positions do not change. Comments must follow white space, so that globs in strings are not
 * matched.
 */
export const withoutComments = (text) =>
  text.replace(/(?<=^|\s)\/\*[\s\S]*?\*\/|(?<=^|\s)\/\/.*$|<!--[\s\S]*?-->/gm, (comment) => comment.replace(/[^\n]/g, ' '));

export const read = (file) => withoutComments(readFileSync(file, 'utf8'));

export const isSource = (file) => file.endsWith('.ts') && !/\.(test|d)\.ts$|[\\/]testing(\.ts$|[\\/])/.test(file);

export const registers = (text) => /\b(module|lazyModule|runBlock|configBlock)\(\s*['\w]/.test(text);

export const fileOfKey = (root, key) => join(root, key.startsWith('/templates/') ? '' : 'templates', `${key}.html`);

/** The keys of templates in lazy modules and editions do not begin with `/templates`. */
export const keyOfFile = (root, file) =>
  `/${relative(root, file).replaceAll('\\', '/')}`.replace(/\.html$/, '').replace(/^\/templates(?=\/lazy-modules\/|\/apps\/[^/]+\/)/, '');

/** Returns the template keys in a text. For a computed key, `key` is its constant beginning. */
export const keysIn = (text) =>
  [...text.matchAll(KEY)]
    .filter(([, key]) => !/\.(html|css)$/.test(key))
    .map(({ 1: key, 2: end, index }) => ({ key, index, isComputed: end === '${' }));

/** Returns true for the router, which names the templates of all screens but must not load them with the first one. */
export const onlyNamesKeys = (file) => /[\\/]shell[\\/]router[\\/]/.test(file);

/** Returns the template files that a source file or another template imports by their keys. */
export function templatesNamedBy(root, file, text) {
  if (onlyNamesKeys(file)) return [];
  return [...new Set(keysIn(text).map(({ key }) => fileOfKey(root, key)))].filter(existsSync);
}

const isOfKit = (root, file) => file.startsWith(join(root, 'templates/tavrinUi/'));

/** Returns the style sheet that belongs to a template. Those of the shared components are always loaded. */
export function sheetOf(root, template) {
  const sheet = template.replace(/\.html$/, '.css');
  return !isOfKit(root, sheet) && existsSync(sheet) ? sheet : null;
}

/** Returns the file that an import in `file` refers to, or null for a package. */
export function resolveImport(root, file, specifier) {
  if (!/^[./]/.test(specifier)) return null;
  const [path] = specifier.split('?');
  const base = path.startsWith('/') ? join(root, path) : resolve(dirname(file), path);
  return (/\.(ts|html|css|json)$/.test(base) ? [base] : [`${base}.ts`, join(base, 'index.ts')]).find(existsSync) ?? null;
}

/** Returns the files that a source file imports, statically or dynamically. Type imports load nothing. */
export const importsOf = (root, file, text, { isDynamicToo = true } = {}) =>
  [...text.matchAll(/\b(?:import|export)\s+(?!type\b)(?:[\w\s{},*$]+?\sfrom\s+)?'([^']+)'|\bimport\(\s*'([^']+)'/g)]
    .map(([, path, dynamicPath]) => path ?? (isDynamicToo && dynamicPath))
    .map((path) => path && resolveImport(root, file, path))
    .filter(Boolean);

/** Returns the style sheets under `templates/` that no template, lazy module or import loads. Those of the shared components come first. */
export function generalSheets(root) {
  const imported = new Set(
    filesBelow(join(root, 'src'))
      .filter(isSource)
      .flatMap((file) => [...read(file).matchAll(/\bimport '([^']+\.css)'/g)].map(([, path]) => resolveImport(root, file, path))),
  );
  const isGeneral = (sheet) =>
    isOfKit(root, sheet) ||
    !(sheet.startsWith(join(root, 'templates/lazy-modules/')) || existsSync(sheet.replace(/css$/, 'html')) || imported.has(sheet));
  const rank = (sheet) => (basename(sheet) === 'tavrin-ui-list.css' ? 0 : isOfKit(root, sheet) ? 1 : 2);
  return filesBelow(join(root, 'templates'))
    .filter((file) => file.endsWith('.css') && isGeneral(file))
    .sort((one, other) => rank(one) - rank(other));
}

const dashed = (name) => name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);

/** Returns the files of "tavrin.dialogs", each with its area, the names that it registers, and which of them are elements and filters. */
export function dialogFiles(root) {
  return filesBelow(join(root, 'src'))
    .filter((file) => file.endsWith('.dialogs.ts'))
    .map((file) => {
      const found = [...read(file).matchAll(REGISTRATION)].filter(([, kind]) => kind !== 'decorator');
      const isInMarkup = (kind) => ['component', 'directive', 'filter'].includes(kind);
      return {
        file,
        area: relative(join(root, 'src'), file).split(/[\\/]/)[0],
        names: found.filter(([, kind]) => !isInMarkup(kind)).map(([, , name]) => name),
        tags: found.filter(([, kind]) => isInMarkup(kind)).map(([, kind, name]) => (kind === 'filter' ? name : dashed(name))),
      };
    });
}

/** Adds those files of "tavrin.dialogs" whose services or elements the given files use. */
export function withNeededDialogs(root, files, dialogs = dialogFiles(root)) {
  const result = new Set(files);
  const seen = new Set(files.filter((file) => !file.endsWith('.css')));
  for (const file of seen) {
    const text = read(file);
    const injected = [...text.matchAll(/\binject\(\s*\[([^\]]*)\]|(?:\.get\(|controller:)\s*('[^']+')/g)].map(([all]) => all).join();
    const words = new Set(text.match(/(?<=[<\s'"])[a-z]\w*(?:-\w+)+|(?<=\|\s*)\w+/g));
    for (const { file: other, names, tags } of dialogs) {
      if (!names.some((name) => injected.includes(`'${name}'`)) && !tags.some((tag) => words.has(tag))) continue;
      result.add(other);
      seen.add(other);
    }
    const helpers = importsOf(root, file, text).filter((other) => other.startsWith(dirname(file)) && !other.endsWith('.css'));
    for (const other of [...templatesNamedBy(root, file, text), ...helpers]) seen.add(other);
  }
  return [...result];
}

/** Returns the name of a lazy module, and whether it belongs to the first screen. */
export function readLazyModule(root, glue) {
  const text = read(glue);
  const name = text.match(/\bname: '([^']+)'/)?.[1];
  if (!name) throw new Error(`${relative(root, glue)} must name its module: name: '…'.`);
  return { name, isForFirstScreen: /\bisForFirstScreen: true/.test(text) };
}

/**
 * Returns the files that the lazy module of a `lazyModule.ts` loads: everything in `templates/lazy-modules/<name>/`, and the files in its
 * folder and its subfolders, except subfolders with their own `lazyModule.ts`, `index.ts` or `later.ts`. Leaves out files that register
 * nothing, so
 * that dynamic imports and workers still get their own chunks.
 */
export function filesOfLazyModule(root, glue) {
  const home = dirname(glue);
  const { name } = readLazyModule(root, glue);
  const hasGlue = (folder) => ['lazyModule.ts', 'index.ts', 'later.ts'].some((other) => existsSync(join(folder, other)));
  const belongs = (folder) => folder === home || (!hasGlue(folder) && belongs(dirname(folder)));
  const sources = filesBelow(home)
    .filter((file) => isSource(file) && file !== glue && !file.endsWith('.dialogs.ts') && belongs(dirname(file)))
    .map((file) => ({ file, text: read(file) }));
  const imported = new Set(sources.flatMap(({ file, text }) => importsOf(root, file, text)));
  return [
    ...filesBelow(join(root, 'templates/lazy-modules', name)),
    ...sources.filter(({ file, text }) => registers(text) || !imported.has(file)).map(({ file }) => file),
  ];
}
