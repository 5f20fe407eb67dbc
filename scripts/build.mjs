import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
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

/** Changes with every source file. */
function state() {
  const hash = createHash('sha256');
  for (const file of sources.flatMap((source) => filesOf(join(root, source)))) {
    const { size, mtimeMs } = statSync(file);
    hash.update(`${file} ${size} ${mtimeMs}\n`);
  }
  return hash.digest('hex');
}

/** Builds client and service into `dist/`, unless what lies there was made from these very files. */
export async function build() {
  const before = state();
  if (existsSync(mark) && readFileSync(mark, 'utf8') === before) return;
  console.error('Building …');
  const { build: run } = await import('vite');
  const common = { root, configFile: join(root, 'vite.config.ts'), logLevel: 'warn' };
  await run(common);
  await run({ ...common, publicDir: false, build: { ssr: 'service/main.ts', outDir: 'dist/service', manifest: false } });
  mkdirSync(join(root, 'dist'), { recursive: true });
  writeFileSync(mark, before);
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  await install();
  await build();
}
