import { readFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { Plugin } from 'vite';
import { findKeyFaults } from './checkLoading.mjs';
import {
  dialogFiles,
  filesBelow,
  filesOfLazyModule,
  generalSheets,
  keyOfFile,
  readLazyModule,
  resolveImport,
  sheetOf,
  templatesNamedBy,
  withNeededDialogs,
  withoutComments,
} from './loadGraph.mjs';

/** The prefix of generated modules: `PREFIX + kind + ':' + subject + '.js'`. The bundler names their chunks after the end. */
const PREFIX = '\0tavrin:';
const VIRTUAL = 'virtual:tavrin:';

/** Removes comments, and shortens the indentation between tags, which is displayed as a single space anyway. */
const shorten = (markup: string) => markup.replace(/<!--[\s\S]*?-->/g, '').replace(/\s*\n\s*/g, '\n');

const quote = JSON.stringify;
const importAll = (files: string[]) => files.map((file) => `import ${quote(file)};\n`).join('');

/**
 * Generates the code that loads files. A file that contains a template key imports that template and its style sheet. A table of the
 * second part loads the folders of lazy modules, and "tavrin.dialogs" with one chunk per area. Modules of the first screen get the
 * function that loads their folder in their `lazyModule.ts`.
 */
export function loading(root: string): Plugin {
  /** The style sheet of a screen may override that of a shared component, so import those first. */
  const importAfterKit = (files: string[]) =>
    importAll(files.some((file) => file.endsWith('.css')) ? [join(root, 'src/framework/styleSheets.ts'), ...files] : files);

  /** Returns a function that loads the folder of a `lazyModule.ts`. */
  const importFolder = (glue: string) => `() => import(${quote(`${VIRTUAL}folder:${join('/', dirname(glue).slice(root.length))}`)})`;

  const generators: Record<string, (subject: string) => string> = {
    template(path) {
      const file = join(root, `${path}.html`);
      const markup = shorten(readFileSync(file, 'utf8'));
      const sheet = sheetOf(root, file);
      return `${importAfterKit([...(sheet ? [sheet] : []), ...templatesNamedBy(root, file, markup)])}
        import { registerTemplate } from ${quote(join(root, 'src/framework/templates.ts'))};
        registerTemplate(${quote(keyOfFile(root, file))}, ${quote(markup)});`;
    },
    generalSheets: () => importAll(generalSheets(root)),
    folder: (path) => importAfterKit(withNeededDialogs(root, filesOfLazyModule(root, join(root, path, 'lazyModule.ts')))),
    lazyFiles() {
      const glues = filesBelow(join(root, 'src')).filter((file) => basename(file) === 'lazyModule.ts');
      const folders = glues.map((glue) => `${quote(readLazyModule(root, glue).name)}: ${importFolder(glue)}`);
      const files = dialogFiles(root);
      const dialogs = [...new Set(files.map(({ area }) => area))].map((area) => {
        const names = files.filter((file) => file.area === area).flatMap((file) => file.names);
        return `{ names: ${quote(names)}, load: () => import(${quote(`${VIRTUAL}dialogsOf:/${area}-dialogs`)}) }`;
      });
      return `export const folders = {${folders.join(',\n')}};\nexport const dialogs = [${dialogs.join(',\n')}];`;
    },
    dialogsOf(subject) {
      const dialogs = dialogFiles(root);
      const own = dialogs.filter(({ area }) => `/${area}-dialogs` === subject).map(({ file }) => file);
      return importAll(withNeededDialogs(root, own, dialogs));
    },
  };

  return {
    name: 'tavrin-loading',
    enforce: 'pre',
    applyToEnvironment: (environment) => environment.config.consumer === 'client',
    resolveId(source, importer) {
      if (source.startsWith(VIRTUAL)) return `${PREFIX}${source.slice(VIRTUAL.length)}.js`;
      if (!importer || !source.endsWith('.html')) return null;
      const file = source.startsWith(root) ? source : resolveImport(root, importer, source);
      return file?.startsWith(join(root, 'templates/'))
        ? `${PREFIX}template:${join('/', file.slice(root.length, -'.html'.length))}.js`
        : null;
    },
    load(id) {
      if (!id.startsWith(PREFIX)) return null;
      const [kind, subject] = id.slice(PREFIX.length, -'.js'.length).split(':');
      return generators[kind](subject);
    },
    transform(code, id) {
      if (!id.startsWith(join(root, 'src/')) || !id.endsWith('.ts') || id.endsWith('.test.ts')) return null;
      if (basename(id) === 'lazyModule.ts') {
        if (!readLazyModule(root, id).isForFirstScreen) return null;
        return { code: `${code}\nexport const loadFolder = ${importFolder(id)};`, map: null };
      }
      const text = withoutComments(code);
      const faults = findKeyFaults(root, id, text);
      if (faults.length > 0) this.error(faults.join('\n'));
      const templates = templatesNamedBy(root, id, text);
      // add the imports at the end, so that the line numbers of the file do not change
      return templates.length > 0 ? { code: `${code}\n${importAll(templates)}`, map: null } : null;
    },
    // the development server does not know from which files the modules were generated
    hotUpdate({ file }) {
      if (!file.startsWith(join(root, 'src/')) && !file.startsWith(join(root, 'templates/'))) return;
      const { moduleGraph, hot } = this.environment;
      for (const [id, module] of moduleGraph.idToModuleMap) if (id.startsWith(PREFIX)) moduleGraph.invalidateModule(module);
      if (file.endsWith('.html')) hot.send({ type: 'full-reload' });
    },
  };
}
