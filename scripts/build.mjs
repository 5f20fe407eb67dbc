import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { gzipSync } from 'node:zlib';
import { install } from './install.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const mark = join(root, 'dist/.built');
const sources = [
  'index.html',
  'src',
  'service',
  'templates',
  'styles',
  'localization',
  'public',
  'scripts',
  'vite.config.ts',
  'package-lock.json',
];

function filesOf(path) {
  if (!existsSync(path)) return [];
  if (!statSync(path).isDirectory()) return [path];
  return readdirSync(path)
    .sort()
    .flatMap((name) => filesOf(join(path, name)));
}

/** Returns a hash that changes with every source file, and with the settings of the build. */
function state() {
  const hash = createHash('sha256');
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith('VITE_'));
  hash.update(JSON.stringify(settings.sort()));
  for (const file of sources.flatMap((source) => filesOf(join(root, source)))) {
    const { size, mtimeMs } = statSync(file);
    hash.update(`${file} ${size} ${mtimeMs}\n`);
  }
  return hash.digest('hex');
}

/**
 * Tells the service worker which files belong to this build. Fonts for documents, previews and old browsers are only loaded when
 * needed.
 */
function completeServiceWorker() {
  const client = join(root, 'dist/client');
  const worker = join(client, 'service-worker.js');
  const names = filesOf(client).map((file) => relative(client, file).split(sep).join('/'));
  const files = names
    .filter((name) => /^(assets|css|localization|fonts|images)\/|^startTheme\.js$/.test(name) && !/\.(ttf|woff|txt)$/.test(name))
    .map((name) => `/${name}`);
  const hash = createHash('sha256')
    .update(files.join())
    .update(readFileSync(join(client, 'index.html')));
  // names under /assets already contain a hash of their content
  for (const file of files) if (!file.startsWith('/assets/')) hash.update(readFileSync(join(client, file)));
  const version = hash.digest('hex').slice(0, 12);
  const line = /^const build = .*$/m;
  writeFileSync(
    worker,
    readFileSync(worker, 'utf8').replace(line, `const build = ${JSON.stringify({ version, files: ['/', ...files] })};`),
  );
}

/** Compresses all files. The server sends the `.gz` files to browsers that accept them. */
function precompress() {
  for (const file of filesOf(join(root, 'dist/client')).filter((name) => /\.(js|css|json|svg|ttf)$/.test(name))) {
    const content = readFileSync(file);
    // which memory level makes a file smallest depends on its content
    const attempts = [6, 7, 8, 9].map((memLevel) => gzipSync(content, { level: 9, memLevel }));
    writeFileSync(
      `${file}.gz`,
      attempts.reduce((smallest, other) => (other.length < smallest.length ? other : smallest)),
    );
  }
}

/** Builds client and server into `dist/`, unless the existing build was made from exactly these files. */
export async function build() {
  const before = state();
  if (existsSync(mark) && readFileSync(mark, 'utf8') === before) return;
  console.error('Building …');
  const { build: run } = await import('vite');
  const common = { root, configFile: join(root, 'vite.config.ts'), logLevel: 'warn' };
  await run(common);
  completeServiceWorker();
  precompress();
  await run({ ...common, publicDir: false, build: { ssr: 'service/main.ts', outDir: 'dist/service', manifest: false } });
  mkdirSync(join(root, 'dist'), { recursive: true });
  writeFileSync(mark, before);
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  await install();
  await build();
}
