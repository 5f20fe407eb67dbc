// Fails if the page needs more script for its first screen than the budget allows. `startSize.mjs` lists the largest parts.
import { readFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';

const BUDGET_KB = 350;

const readBuilt = (file) => readFileSync(new URL(`../dist/client/${file}`, import.meta.url));
const manifest = JSON.parse(readBuilt('.vite/manifest.json'));

const chunks = new Set(['index.html']);
for (const chunk of chunks) for (const imported of manifest[chunk].imports ?? []) chunks.add(imported);
const kilobytes = [...chunks].reduce((sum, chunk) => sum + gzipSync(readBuilt(manifest[chunk].file), { level: 9 }).length / 1024, 0);

console.log(`The first screen loads ${kilobytes.toFixed(1)} KB of gzipped script; the budget is ${BUDGET_KB}.`);
if (kilobytes > BUDGET_KB) {
  console.error('Move code into a lazy folder or the second part: `node scripts/startSize.mjs` shows what the start consists of.');
  process.exit(1);
}
