// `node scripts/startSize.mjs [folder]`: the compressed script that the page loads before it can start, by package and by
// area of the client. With a folder, such as "src/collection": each of its files.
import { relative } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { gzipSync } from 'node:zlib';
import { minifySync } from 'rolldown/utils';

const root = fileURLToPath(new URL('..', import.meta.url));
const kilobytes = (text) => gzipSync(text, { level: 9 }).length / 1024;

/** Builds the client in memory and finds the chunks that come with the entry of the page. */
async function startChunks() {
  // the size of what users get, also when a development server runs in this process
  process.env.NODE_ENV = 'production';
  const { build } = await import('vite');
  const bundle = {};
  const keepBundle = { name: 'tavrin-start-size', generateBundle: (_, made) => Object.assign(bundle, made) };
  await build({ root, logLevel: 'error', build: { write: false }, plugins: [keepBundle] });
  const chunks = new Set();
  const add = (name) => {
    const chunk = bundle[name];
    if (!chunk || chunks.has(chunk)) return;
    chunks.add(chunk);
    chunk.imports.forEach(add);
  };
  for (const chunk of Object.values(bundle)) if (chunk.type === 'chunk' && chunk.isEntry) add(chunk.fileName);
  return [...chunks];
}

/** The file of a module as it is named in the project; what the build tool adds itself has none. */
const fileOf = (id) => {
  const [path] = id.replace(/^\0/, '').split('?');
  const [, inPackage] = path.split(/node_modules\/(?!.*node_modules\/)/);
  return inPackage ? `node_modules/${inPackage}` : relative(root, path);
};

/** `node_modules/@scope/name`, `src/<area>` or `templates/<area>`. */
const groupOf = (file) => file.match(/^(node_modules\/(@[^/]+\/)?|src\/|templates\/)[^/]+/)?.[0] ?? 'other';

/** Kilobytes of the start in all, and by group. The parts add up to more than the whole, which is compressed together. */
async function startSize(groupName = groupOf) {
  const chunks = await startChunks();
  const groups = new Map();
  for (const [id, { code }] of chunks.flatMap((chunk) => Object.entries(chunk.modules))) {
    const name = groupName(fileOf(id));
    if (code && name) groups.set(name, (groups.get(name) ?? '') + code);
  }
  const sizes = [...groups].map(([name, code]) => [name, kilobytes(minifySync('part.js', code).code)]);
  return {
    total: chunks.reduce((sum, chunk) => sum + kilobytes(chunk.code), 0),
    groups: Object.fromEntries(sizes.sort(([, one], [, other]) => other - one)),
  };
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  const [folder] = process.argv.slice(2);
  const { total, groups } = await startSize(folder && ((file) => file.startsWith(folder) && file));
  for (const [name, size] of Object.entries(groups)) console.log(size.toFixed(1).padStart(8), name);
  console.log(total.toFixed(1).padStart(8), 'the whole start');
}
