import { spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { urlOf } from '../fixtures/editions';
import { expect, test } from '../fixtures/journey';
import { startBuiltService } from '../fixtures/service';

test('the root URL shows the client', async ({ page }) => {
  await page.goto('/');
  await expect(page.locator('body')).toHaveClass(/tavrin-body/);
  await expect(page).toHaveTitle(/Tavrin/);
});

test('the loading screen of an edition has its icon', async ({ browser, service }) => {
  const page = await browser.newPage({ javaScriptEnabled: false });
  for (const [url, path] of [
    [service.url, '/images/icon.png'],
    [urlOf(service, 'pemmo'), '/images/apps/pemmo/icon-with-background.png'],
  ]) {
    await page.goto(url);
    const icon = page.locator('#tavrin-loading-screen img');
    await expect(icon).toHaveAttribute('src', path);
    expect(await icon.evaluate((image: HTMLImageElement) => image.decode().then(() => image.naturalWidth))).toBeGreaterThan(0);
  }
  await page.close();
});

test('a second server does not open the data folder of a running one', ({ service }) => {
  const env = { ...process.env, PORT: '0', TAVRIN_DATA: service.folder };
  const second = spawnSync(process.execPath, ['dist/service/main.js'], { env, encoding: 'utf8', timeout: 30_000 });
  expect(second).toMatchObject({ status: 1, stdout: '', stderr: expect.stringContaining(`${service.folder}. Another server`) });
});

test('a running server still has its client after the next build has replaced it', async () => {
  mkdirSync('.cache', { recursive: true });
  const built = mkdtempSync('.cache/built-');
  cpSync('dist', built, { recursive: true });
  const service = await startBuiltService({ built });
  rmSync(built, { recursive: true });
  const html = await (await fetch(service.url)).text();
  const scripts = [...html.matchAll(/<script[^>]* src="([^"]+)"/g)].map(([, path]) => path);
  expect(scripts.length).toBeGreaterThan(0);
  for (const path of scripts) expect((await fetch(service.url + path)).status).toBe(200);
  await service.close();
});
