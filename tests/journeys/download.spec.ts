import { readFileSync } from 'node:fs';
import { expect, test } from '../fixtures/journey';
import { makeEntry, makeField, makeList } from '../fixtures/lists';
import { details, openAs, titles } from '../fixtures/screens';
import { signUp } from '../fixtures/service';

const BUDGET_KB = 850;

// the service worker would download all files for offline use
test.use({ serviceWorkers: 'block' });

test('a list opens within the download budget, and the libraries for formulas and code are loaded later', async ({ page, service }) => {
  const user = await signUp(service);
  const list = await makeList(user, { titles: ['Milk'] });
  const paths = new Set<string>();
  page.on('request', (request) => paths.add(new URL(request.url()).pathname));
  await openAs(page, user, list.path);
  await expect(titles(page)).toHaveText(['Milk']);

  // scripts, the worker, style sheets and texts
  const sizes = [...paths]
    .filter((path) => /\.(js|css|json)$/.test(path))
    .map((path) => ({ path, kilobytes: readFileSync(`dist/client${path}.gz`).length / 1024 }))
    .sort((one, other) => other.kilobytes - one.kilobytes);
  const table = sizes.map(({ path, kilobytes }) => `${kilobytes.toFixed(1).padStart(7)} ${path}`).join('\n');
  expect(table).toContain('/assets/worker-');
  const total = sizes.reduce((sum, { kilobytes }) => sum + kilobytes, 0);
  expect(total, `KB of gzipped files until a list shows:\n${table}`).toBeLessThanOrEqual(BUDGET_KB);

  const { uuid } = await makeField(user, list, 'Notes', 'Textfield');
  await makeEntry(user, list, 'Proof', { [`${uuid}_text`]: '$$a^2$$\n\n```js\nconst a = 1;\n```', [`${uuid}_textType`]: 'markdown' });
  await titles(page).filter({ hasText: 'Proof' }).click();
  await expect(details(page).locator('.katex')).toBeVisible();
  await expect(details(page).locator('.hljs-keyword')).toHaveText('const');
});

test('files and JSON are compressed, and unchanged files are not sent again', async ({ request }) => {
  const texts = await request.get('/localization/locale-en.json');
  const categories = await request.get('/api/v1/elementcategories');
  expect([texts, categories].map((response) => response.headers()['content-encoding'])).toEqual(['gzip', 'gzip']);
  expect(await categories.json()).toContainEqual(expect.objectContaining({ name: 'Textfield' }));

  const again = await request.get('/localization/locale-en.json', { headers: { 'if-none-match': texts.headers().etag } });
  expect(again.status()).toBe(304);
  const plain = await request.get('/localization/locale-en.json', { headers: { 'accept-encoding': 'identity' } });
  expect([plain.headers()['content-encoding'], await plain.json()]).toEqual([undefined, await texts.json()]);
});
