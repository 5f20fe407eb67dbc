// Checks that everything is loaded: all template keys have files, and the page loads all files that register something.
import { existsSync } from 'node:fs';
import { basename, dirname, join, relative, resolve } from 'node:path';
import { memoize } from 'lodash-es';
import {
  DIALOGS,
  fileOfKey,
  filesBelow,
  filesOfLazyModule,
  generalSheets,
  importsOf,
  isSource,
  keysIn,
  onlyNamesKeys,
  REGISTRATION,
  read as readFile,
  registers,
  sheetOf,
  templatesNamedBy,
} from './loadGraph.mjs';

/** The files do not change while the check runs. */
const read = memoize(readFile);
const lineOf = (text, index) => text.slice(0, index).split('\n').length;

/** Returns the template keys in a file that have no template. The build also fails for these. */
export function findKeyFaults(root, file, text) {
  return keysIn(text).flatMap(({ key, index, isComputed }) => {
    const place = `${relative(root, file)}:${lineOf(text, index)}`;
    // a lazy module loads all its templates, so code may compute the names of content pages in one of its folders
    if (isComputed && /^\/lazy-modules\/[^/]+\/[^/]+\/$/.test(key) && existsSync(join(root, 'templates', key))) return [];
    if (isComputed) return onlyNamesKeys(file) ? [] : `${place}: write the template key "${key}…" out in full, so that the build finds it.`;
    const template = fileOfKey(root, key);
    if (existsSync(template)) return [];
    return `${place}: the template "${key}" has no file ${relative(root, template)}.`;
  });
}

function globToRegExp(pattern) {
  const signs = { '**/': '(?:.*/)?', '**': '.*', '*': '[^/]*', '{': '(?:', '}': ')', ',': '|' };
  return new RegExp(`^${pattern.replace(/\*\*\/?|[*{},.+?^$()|[\]\\]/g, (sign) => signs[sign] ?? `\\${sign}`)}$`);
}

/** Returns the files from `files` that the `import.meta.glob` calls in a text match. */
function globbedBy(root, file, text, files) {
  const toRegExp = (pattern) => globToRegExp(pattern.startsWith('/') ? join(root, pattern) : resolve(dirname(file), pattern));
  return [...text.matchAll(/import\.meta\.glob(?:<.*?>)?\(\s*(\[[^\]]*\]|'[^']*')/g)].flatMap(([, list]) => {
    const patterns = [...list.matchAll(/'([^']+)'/g)].map(([, pattern]) => pattern);
    const wanted = patterns.filter((pattern) => !pattern.startsWith('!')).map(toRegExp);
    const unwanted = patterns.filter((pattern) => pattern.startsWith('!')).map((pattern) => toRegExp(pattern.slice(1)));
    return files.filter((other) => wanted.some((one) => one.test(other)) && !unwanted.some((one) => one.test(other)));
  });
}

/** Returns all files that the page can load, determined in the same way as in the build. */
function reachedFiles(root, files) {
  const reached = new Set([join(root, 'src/main.ts'), ...generalSheets(root), ...files.filter((file) => file.endsWith('.dialogs.ts'))]);
  for (const file of reached) {
    if (!/\.(ts|html)$/.test(file)) continue;
    const text = read(file);
    const brought = file.endsWith('.html')
      ? [sheetOf(root, file)]
      : [...importsOf(root, file, text), ...globbedBy(root, file, text, files)];
    if (basename(file) === 'lazyModule.ts') brought.push(...filesOfLazyModule(root, file));
    for (const other of [...brought, ...templatesNamedBy(root, file, text)]) if (other) reached.add(other);
  }
  return reached;
}

/** Returns the name of the lazy module to whose folder a file belongs. */
function lazyModuleAround(root, folder) {
  const glue = join(folder, 'lazyModule.ts');
  if (existsSync(glue)) return read(glue).match(/\bname: '([^']+)'/)?.[1];
  return folder === resolve(root) ? undefined : lazyModuleAround(root, dirname(folder));
}

/** Finds registrations on a different module than the one that loads the file. They have no effect, and AngularJS reports no error. */
function findModuleFaults(root, file, text) {
  const around = file.endsWith('.dialogs.ts') ? DIALOGS : lazyModuleAround(root, dirname(file));
  return [...text.matchAll(/(?<![.\w])(module|lazyModule)\(\s*'([^']+)'/g)].flatMap(({ 1: call, 2: name, index }) => {
    const place = `${relative(root, file)}:${lineOf(text, index)}`;
    if (!around) return call === 'module' ? [] : `${place}: "${name}" needs a lazyModule.ts in this folder, or the ending .dialogs.ts.`;
    return call === 'lazyModule' && name === around
      ? []
      : `${place}: this file loads with "${around}": register on lazyModule('${around}').`;
  });
}

/** Finds services of the second part that the first one injects. AngularJS does not know them yet when the page starts. */
function findEarlyFaults(root, files) {
  const first = new Set([join(root, 'src/main.ts')]);
  for (const file of first) {
    if (!isSource(file)) continue;
    const text = read(file);
    const imported = importsOf(root, file, text, { isDynamicToo: false });
    for (const other of [...imported, ...globbedBy(root, file, text, files)]) first.add(other);
  }
  const later = new Set();
  for (const file of files.filter((other) => isSource(other) && !first.has(other))) {
    for (const [, kind, name] of read(file).matchAll(REGISTRATION)) later.add(kind === 'filter' ? `${name}Filter` : name);
  }
  for (const file of first) {
    if (basename(file) === 'early.ts') for (const [, name] of read(file).matchAll(/^ {2}(\w+)[:(]/gm)) later.delete(name);
  }
  return [...first].filter(isSource).flatMap((file) => {
    const text = read(file);
    const place = (index) => `${relative(root, file)}:${lineOf(text, index)}`;
    // the controllers of states and dialogs run after the second part has loaded
    const isCreatedEarly = (kind, names) => kind !== 'controller:' || (text.includes('.component(') && !names.includes('$dialog'));
    return [...text.matchAll(/(',|controller:)\s*inject\(\s*\[([^\]]*)\]/g)].flatMap(({ 1: kind, 2: list, index }) => {
      const names = list.match(/(?<=')[\w$]+(?=')/g) ?? [];
      return names
        .filter((name) => later.has(name) && isCreatedEarly(kind, names))
        .map((name) => `${place(index)}: "${name}" is loaded later. Get it from $injector when it is used, or add it to an early.ts.`);
    });
  });
}

export function findLoadingFaults(root) {
  const files = [...filesBelow(join(root, 'src')).filter(isSource), ...filesBelow(join(root, 'templates'))];
  const reached = reachedFiles(root, files);
  const hasTemplate = (sheet) => existsSync(sheet.replace(/css$/, 'html'));
  const lost = files.flatMap((file) => {
    const name = relative(root, file);
    if (file.endsWith('.css')) {
      const isLost = !reached.has(file) && !hasTemplate(file) && file.includes('/lazy-modules/');
      return isLost ? `${name}: nothing loads this style sheet. Name it as its template, or import it.` : [];
    }
    const text = read(file);
    const faults = findKeyFaults(root, file, text);
    if (file.endsWith('.ts')) faults.push(...findModuleFaults(root, file, text));
    if (reached.has(file)) return faults;
    if (file.endsWith('.html')) faults.push(`${name}: nothing loads this template. Name its key, or import it where its controller is.`);
    else if (registers(text)) faults.push(`${name}: nothing loads this file. Its folder needs a lazyModule.ts (or later.ts, or index.ts).`);
    return faults;
  });
  return [...lost, ...findEarlyFaults(root, files)];
}
