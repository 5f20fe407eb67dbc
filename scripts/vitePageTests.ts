import { dirname, relative, resolve } from 'node:path';
import { build, type Plugin, type Rolldown, type TransformResult, type UserConfig, type ViteDevServer } from 'vite';
import type { VitestPluginContext } from 'vitest/node';

const PLACE = '/@pageTests/';
const RUNNER = /^vitest($|\/)/;
const STYLE = '\0style:';

/** Styles come with the module that imports them, as in development; a build would put them into files of their own. */
const stylesInScripts = (): Plugin => ({
  name: 'tavrin-styles-in-scripts',
  enforce: 'pre',
  async resolveId(source, importer) {
    if (!importer || !source.endsWith('.css') || importer.endsWith('.css')) return null;
    const resolved = await this.resolve(source, importer, { skipSelf: true });
    // with the ending of a sheet it would become one again
    return resolved && `${STYLE}${resolved.id}.js`;
  },
  load(id) {
    if (!id.startsWith(STYLE)) return null;
    const file = id.slice(STYLE.length, -'.js'.length);
    return `import text from ${JSON.stringify(`${file}?inline`)};
      document.head.append(Object.assign(document.createElement('style'), { textContent: text }));`;
  },
});

/** All tests and what they import, by their names below `PLACE`. What they share is one file, of which each evaluates what it imports. */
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
 * Page tests import hundreds of files. One by one through the development server they take longer than the tests: a run
 * bundles them first. Whoever watches his tests gets them from the server.
 */
export function pageTests(config: UserConfig): Plugin {
  const root = config.root!;
  // one for each browser
  const runners: VitestPluginContext[] = [];
  let bundled: ReturnType<typeof bundle> | undefined;
  let server: ViteDevServer;

  const isOn = () => runners.length > 0 && !runners[0].vitest.config.watch;
  async function bundleTests() {
    // only what the command names, when it names something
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

  /** The sources stand in it as seen from where the build would have written the file. */
  const withSources = ({ map, fileName }: Rolldown.OutputChunk) =>
    map && { ...map, sources: map.sources.map((source) => source && resolve(root, 'dist', dirname(fileName), source)) };

  return {
    name: 'tavrin-page-tests',
    enforce: 'pre',
    configureVitest(context) {
      runners.push(context);
    },
    configResolved(resolved) {
      // the server has no packages to prepare; one that it found late would reload the page in the middle of a test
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
        // where the runner looks up what a line of a failure was written as
        const { moduleGraph } = server.environments.client;
        const node = await moduleGraph.ensureEntryFromUrl(name);
        moduleGraph.updateModuleTransformResult(node, { code: '', map: withSources(file) } as unknown as TransformResult);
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
