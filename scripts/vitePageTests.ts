import { dirname, relative, resolve } from 'node:path';
import { build, type Plugin, type Rolldown, type UserConfig, type ViteDevServer } from 'vite';
import type { VitestPluginContext } from 'vitest/node';

const PLACE = '/@pageTests/';
const RUNNER = /^vitest($|\/)/;
const STYLE = '\0style:';

/** Adds styles to the module that imports them, as in development. The build would otherwise write them to separate files. */
const stylesInScripts = (): Plugin => ({
  name: 'tavrin-styles-in-scripts',
  enforce: 'pre',
  async resolveId(source, importer) {
    if (!importer || !source.endsWith('.css') || importer.endsWith('.css')) return null;
    const resolved = await this.resolve(source, importer, { skipSelf: true });
    // with the extension of a style sheet, it would be treated as one again
    return resolved && `${STYLE}${resolved.id}.js`;
  },
  load(id) {
    if (!id.startsWith(STYLE)) return null;
    const file = id.slice(STYLE.length, -'.js'.length);
    return `import text from ${JSON.stringify(`${file}?inline`)};
      document.head.append(Object.assign(document.createElement('style'), { textContent: text }));`;
  },
});

/**
 * Bundles all tests with their imports, named relative to `PLACE`. Shared code is in a single file, of which each test only runs its
 * imports.
 */
async function bundle(files: string[], { root = '', plugins, worker }: UserConfig) {
  const result = (await build({
    root,
    base: PLACE,
    mode: 'test',
    configFile: false,
    publicDir: false,
    logLevel: 'error',
    plugins: [stylesInScripts(), plugins],
    worker,
    build: {
      write: false,
      target: 'es2023',
      minify: false,
      sourcemap: 'hidden',
      modulePreload: false,
      assetsInlineLimit: 0,
      rolldownOptions: {
        input: Object.fromEntries(files.map((file) => [relative(root, file), file])),
        external: RUNNER,
        output: {
          entryFileNames: '[name].js',
          paths: (id) => (RUNNER.test(id) ? PLACE + id : id),
          strictExecutionOrder: true,
          codeSplitting: { groups: [{ name: 'client', minShareCount: 2 }] },
        },
      },
    },
  })) as Rolldown.RolldownOutput;
  return new Map(result.output.map((file) => [file.fileName, file]));
}

const typeOf = (name: string) => (/\.js$/.test(name) ? 'text/javascript' : /\.css$/.test(name) ? 'text/css' : 'application/octet-stream');

/**
 * Page tests import hundreds of files. Loading these one by one from the development server takes longer than running the tests, so they
 * are
 * bundled first. In watch mode, the development server provides the files.
 */
export function pageTests(config: UserConfig): Plugin {
  const root = config.root!;
  // one per browser
  const runners: VitestPluginContext[] = [];
  let bundled: ReturnType<typeof bundle> | undefined;
  let server: ViteDevServer;

  const isOn = () => runners.length > 0 && !runners[0].vitest.config.watch;
  async function bundleTests() {
    // only the tests given on the command line, if any
    const { filenamePattern } = runners[0].vitest as { filenamePattern?: string[] };
    const found = await Promise.all(runners.map(({ project }) => project.globTestFiles(filenamePattern)));
    return bundle(
      found.flatMap(({ testFiles }) => testFiles),
      config,
    );
  }
  async function getFile(name: string) {
    bundled ??= bundleTests();
    return (await bundled).get(name);
  }

  /** Corrects the paths in the source map, which are relative to the folder where the build would write the file. */
  const withSources = ({ map, fileName }: Rolldown.OutputChunk) =>
    map && { ...map, sources: map.sources.map((source) => source && resolve(root, 'dist', dirname(fileName), source)) };

  return {
    name: 'tavrin-page-tests',
    enforce: 'pre',
    configureVitest(context) {
      runners.push(context);
    },
    configResolved(resolved) {
      // there are no packages to optimize; discovering one later would reload the page during a test
      if (isOn()) Object.assign(resolved.environments.client.optimizeDeps, { entries: [], noDiscovery: true });
    },
    configureServer(started) {
      server = started;
      server.middlewares.use(async (request, response, next) => {
        const name = decodeURI(request.url ?? '').split('?')[0];
        const file = name.startsWith(PLACE) && (await getFile(name.slice(PLACE.length)));
        if (!file) return next();
        response.setHeader('content-type', typeOf(name));
        response.setHeader('cache-control', 'max-age=31536000, immutable');
        response.end(file.type === 'chunk' ? file.code : file.source);
        if (file.type !== 'chunk' || !file.map) return;
        // lets the test runner map the lines of an error to the source files
        const { moduleGraph } = server.environments.client;
        const node = await moduleGraph.ensureEntryFromUrl(name);
        moduleGraph.updateModuleTransformResult(node, { code: '', map: withSources(file) });
      });
    },
    resolveId: (source) => (source.startsWith(PLACE) ? source : null),
    async load(id) {
      const place = id.startsWith(PLACE) && id.slice(PLACE.length);
      if (place) return RUNNER.test(place) ? `export * from ${JSON.stringify(place)}` : '';
      if (!isOn() || !id.endsWith('.test.ts')) return null;
      const test = await getFile(`${relative(root, id)}.js`);
      if (test?.type !== 'chunk') return null;
      return { code: test.code.replace(/"(?:\.\.?\/)+(assets\/[\w.-]+\.js")/g, `"${PLACE}$1`), map: withSources(test) };
    },
  };
}
