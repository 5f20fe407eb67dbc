// `npm run bench [name …]` runs the benchmarks in `bench/`. Each result includes a ratio to a baseline from the same run.
//
//   // bench/copy.ts
//   export const environment = 'node';          // absent: in a real page
//   export default async (): Promise<Record<string, number>> => ({ 'copy a record, ms': 3.1, 'beside a bare copy': 1.2 });
import { readdirSync } from 'node:fs';
import { basename } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from '@playwright/test';
import { createServer } from 'vite';
import { ensureChromium } from './chromium.mjs';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));
const wanted = process.argv.slice(2);
const names = readdirSync('bench')
  .filter((file) => file.endsWith('.ts'))
  .map((file) => basename(file, '.ts'))
  .filter((name) => wanted.length === 0 || wanted.includes(name));

const server = await createServer({ server: { port: 0, host: '127.0.0.1' }, appType: 'spa', logLevel: 'error', html: {} });
await server.listen();
const [url] = server.resolvedUrls.local;
const browser = await chromium.launch({ executablePath: ensureChromium(), args: ['--enable-precise-memory-info'] });

/** Runs one benchmark in a new page. */
async function measureInPage(name) {
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
  page.on('pageerror', (error) => console.error(error.message));
  await page.route('**/bench-page', (route) =>
    route.fulfill({ contentType: 'text/html', body: '<!doctype html><html lang="en"><head><base href="/"></head><body></body></html>' }),
  );
  await page.goto(`${url}bench-page`);
  const figures = await page.evaluate(async (module) => (await import(module)).default(), `/bench/${name}.ts`);
  await page.close();
  return figures;
}

function print(figures = {}) {
  for (const [what, figure] of Object.entries(figures)) {
    console.log(`  ${what.padEnd(84)} ${Number(figure).toLocaleString('en', { maximumFractionDigits: 3 }).padStart(12)}`);
  }
}

let hasFailed = false;
for (const name of names) {
  try {
    const module = await server.environments.ssr.runner.import(`/bench/${name}.ts`).catch(() => ({}));
    console.log(`\n${name}`);
    // long benchmarks print their figures themselves, as soon as they have them
    print(await (module.environment === 'node' ? module.default(print) : measureInPage(name)));
  } catch (error) {
    hasFailed = true;
    console.error(`\n${name} failed: ${error.stack ?? error}`);
  }
}
await browser.close();
await server.close();
process.exit(hasFailed ? 1 : 0);
