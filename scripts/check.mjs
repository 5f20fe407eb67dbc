// Checks what the type checker cannot: texts, modules, borders between areas, and services. Prints each fault with its location.
import { readFileSync } from 'node:fs';
import { basename, dirname, join, relative, resolve } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { findLoadingFaults } from './checkLoading.mjs';
import { findPromiseFaults } from './checkPromises.mjs';
import { findTemplateFaults } from './checkTemplates.mjs';
import { dropStaleTranslations, findTranslationFaults, SERVER_TEXTS } from './checkTranslations.mjs';
import { filesBelow, read } from './loadGraph.mjs';

/** Injected into controllers and getters as locals, or created by the framework from a provider. */
const LOCALS = /^(\$dialog|context)$|Provider$/;
/** Does not match date formats such as DD.MM.YYYY. */
const TEXT_ID = /^(?![DMY.]+$)[A-Z][A-Z0-9_]*(\.[A-Z0-9_]+)+$/;

/** Returns all files in a folder and its subfolders that end in `ending`. */
const filesOf = (folder, ending) => filesBelow(folder).filter((path) => path.endsWith(ending));

const lineOf = (text, index) => text.slice(0, index).split('\n').length;

/** Returns all faults in the project at `root`, one sentence each. */
export function findFaults(root) {
  const faults = [];
  const at = (path, text, index) => `${relative(root, path)}:${lineOf(text, index)}`;
  const sources = filesOf(join(root, 'src'), '.ts')
    .filter((path) => !path.endsWith('.test.ts'))
    .map((path) => ({ path, text: read(path) }));
  const templates = filesOf(join(root, 'templates'), '.html').map((path) => ({ path, text: readFileSync(path, 'utf8') }));

  // texts: every id has an English text in exactly one file
  const texts = new Map();
  for (const path of filesOf(join(root, 'localization/en'), '.json')) {
    for (const id of Object.keys(JSON.parse(readFileSync(path, 'utf8')))) {
      if (texts.has(id)) faults.push(`${relative(root, path)}: the text "${id}" stands in ${relative(root, texts.get(id))} too.`);
      texts.set(id, path);
    }
  }
  const idsInTypes = sources.find(({ path }) => path.endsWith(join('shared', 'textIds.ts')));
  for (const name of new Set([...texts.values()].map((path) => basename(path)))) {
    if (!SERVER_TEXTS.includes(name) && idsInTypes?.text.includes(`/${name}'`) === false)
      faults.push(`${relative(root, idsInTypes.path)}: ${name} is missing, so code that uses its texts does not compile.`);
  }
  const findTextFault = (id) => {
    if (!texts.has(id)) return `"${id}" has no English text.`;
    const name = basename(texts.get(id));
    return SERVER_TEXTS.includes(name) && `"${id}" is in ${name}, which the page does not load.`;
  };
  for (const { path, text } of sources) {
    for (const match of text.matchAll(/(['"`])([A-Z][A-Z0-9_.]*)\1/g)) {
      const fault = TEXT_ID.test(match[2]) && findTextFault(match[2]);
      if (fault) faults.push(`${at(path, text, match.index)}: ${fault}`);
    }
  }
  for (const { path, text } of templates) {
    for (const match of text.matchAll(
      /(['"])([A-Z][A-Z0-9_.]*)\1\s*\|\s*translate|translate=(["'])([A-Z][A-Z0-9_.]*)\3|['"]([A-Z][A-Z0-9_]*\.[A-Z0-9_.]+)['"]/g,
    )) {
      const fault = findTextFault(match[2] ?? match[4] ?? match[5]);
      if (fault) faults.push(`${at(path, text, match.index)}: ${fault}`);
    }
  }

  // every text is used: its id occurs in the code, or at least the beginning of an id that is completed at run time
  const tests = filesOf(join(root, 'src'), '.test.ts').map((path) => readFileSync(path, 'utf8'));
  // the server names new fields, options and views with texts, and explains why it refuses something
  const names = filesOf(join(root, 'service'), '.ts').map((path) => readFileSync(path, 'utf8'));
  const users = [...[...sources, ...templates].map(({ text }) => text), ...tests, ...names].join('\n');
  const ids = new Set(users.match(/[A-Z0-9][A-Z0-9_.]*[A-Z0-9]/g));
  const beginnings = new Set(users.match(/[A-Z0-9_][A-Z0-9_.]+(?=\$\{)|[A-Z0-9_][A-Z0-9_.]+[._](?=['"`])/g));
  for (const [id, path] of texts) {
    if (ids.has(id) || [...beginnings].some((beginning) => id.includes(beginning))) continue;
    faults.push(`${relative(root, path)}: the text "${id}" is used nowhere.`);
  }

  // errors: clients recognize each by its code
  const errors = sources.find(({ path }) => path.endsWith(join('shared', 'errorCodes.ts')));
  const codes = new Set();
  for (const { 1: code, index } of errors?.text.matchAll(/\bcode: '([^']+)'/g) ?? []) {
    if (codes.has(code)) faults.push(`${at(errors.path, errors.text, index)}: another error has the code "${code}" too.`);
    codes.add(code);
  }

  // modules: each is declared once, either in the table or by its lazy folder
  const declared = new Map();
  for (const { path, text } of sources) {
    const isTable = path.endsWith(join('framework', 'modules.ts'));
    for (const match of text.matchAll(
      /\bangular\.module\(\s*'([^']+)',\s*\[|(?:^export default \{\s*|^ {2})name: '([^']+)'(?=[\s\S]*satisfies LazyModule)/gm,
    )) {
      const name = match[1] ?? match[2];
      if (match[1] && !isTable) faults.push(`${at(path, text, match.index)}: only framework/modules.ts declares modules ("${name}").`);
      if (declared.has(name)) faults.push(`${at(path, text, match.index)}: the module "${name}" is declared in ${declared.get(name)} too.`);
      declared.set(name, relative(root, path));
    }
  }

  // borders: areas may only import the contracts of other areas
  const free = new Set(['framework', 'shared', 'binding']);
  for (const { path, text } of sources) {
    const [area] = relative(join(root, 'src'), path).split(/[\\/]/);
    for (const match of text.matchAll(/\bfrom\s+'(\.[^']+)'|\bimport\(?\s*'(\.[^']+)'/g)) {
      const target = relative(join(root, 'src'), resolve(dirname(path), match[1] ?? match[2])).replaceAll('\\', '/');
      const [targetArea, ...rest] = target.split('/');
      if (targetArea === '..' || targetArea === area || area.endsWith('.ts')) continue;
      const isDoor = rest[0] === 'contracts' || target.startsWith('sdk/types') || target.startsWith('sdk/worker?');
      const startsSdk = target.startsWith('sdk/') && path.includes(join('shell', 'sdkClient'));
      const isForbidden =
        area === 'shared' ? !isDoor : area === 'sdk' ? targetArea !== 'shared' : !free.has(targetArea) && !isDoor && !startsSdk;
      if (isForbidden && area !== 'framework') faults.push(`${at(path, text, match.index)}: "${area}" may not import ${target}.`);
    }
  }

  // views: what several of them need lies in a folder of its own
  const nameOf = (path) => relative(join(root, 'src'), path).replaceAll('\\', '/');
  const views = sources
    .filter(({ path, text }) => basename(path) === 'lazyModule.ts' && /\bviewTypes:/.test(text))
    .map(({ path }) => `${nameOf(dirname(path))}/`);
  for (const { path, text } of sources) {
    for (const match of text.matchAll(/\b(?:from|import)\b[\s(]*'(\.[^']+)'/g)) {
      const target = nameOf(resolve(dirname(path), match[1]));
      if (!views.some((view) => target.startsWith(view) && !nameOf(path).startsWith(view))) continue;
      faults.push(`${at(path, text, match.index)}: only the view itself may import ${target}. Move what views share.`);
    }
  }

  // accesses: the file that writes them also settles what stays hidden
  for (const path of filesOf(join(root, 'service'), '.ts')) {
    if (path.endsWith('.test.ts') || path.endsWith(join('access', 'store.ts'))) continue;
    const text = readFileSync(path, 'utf8');
    for (const match of text.matchAll(/\baccesses\s*(\.(insert|update|remove)\b|as\b)/g))
      faults.push(`${at(path, text, match.index)}: only service/access/store.ts writes accesses.`);
  }

  // services: each declared service is registered exactly once
  const registered = new Map();
  for (const { path, text } of sources) {
    for (const match of text.matchAll(/\.(factory|constant|provider|filter)\(\s*'([^']+)'/g)) {
      // filters are injected by their name with this suffix
      const name = match[1] === 'filter' ? `${match[2]}Filter` : match[2];
      if (registered.has(name)) faults.push(`${at(path, text, match.index)}: "${name}" is registered in ${registered.get(name)} too.`);
      registered.set(name, relative(root, path));
    }
  }
  for (const { path, text } of sources.filter(({ path }) => !path.includes(join('src', 'framework')))) {
    for (const block of text.matchAll(/interface Injectables \{([\s\S]*?)\n {2}\}/g)) {
      for (const match of block[1].matchAll(/^ {4}(\$?\w+)\??:/gm)) {
        if (!registered.has(match[1]) && !LOCALS.test(match[1])) {
          faults.push(`${at(path, text, block.index)}: "${match[1]}" is promised, but not registered.`);
        }
      }
    }
  }

  const styleSheets = ['templates', 'styles']
    .flatMap((folder) => filesOf(join(root, folder), '.css'))
    .map((path) => ({ path, text: read(path) }));
  faults.push(...findTemplateFaults({ sources, templates, styleSheets, at }));
  return faults;
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  const root = fileURLToPath(new URL('..', import.meta.url));
  const promiseFaults = findPromiseFaults(root);
  const faults = findFaults(root);
  if (process.argv.includes('--mend-texts')) dropStaleTranslations(root);
  faults.push(...findLoadingFaults(root), ...findTranslationFaults(root), ...(await promiseFaults));
  for (const fault of faults) console.error(fault);
  if (faults.length > 0) {
    console.error(`\n${faults.length} to mend.`);
    process.exit(1);
  }
}
