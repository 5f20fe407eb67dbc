import { readdirSync, readFileSync } from 'node:fs';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { chromiumArguments, findChromium } from './scripts/chromium.mjs';
import { pageTests } from './scripts/vitePageTests.ts';
import { getServerUrl } from './tests/fixtures/serverCommand.ts';
import viteConfig, { optimizeDeps } from './vite.config.ts';

const node = ['src/shared/**/*.test.ts', 'src/sdk/**/*.test.ts', 'service/**/*.test.ts', 'scripts/**/*.test.ts'];

/** Tests that use real touches, wheels and keys: they import what sends them. */
const withDevices = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .filter((file) => file.endsWith('.test.ts') && /from '.*\/testing\/devices'/.test(readFileSync(`src/${file}`, 'utf8')))
  .map((file) => `src/${file}`);

export default defineConfig({
  cacheDir: '.cache/vite',
  plugins: viteConfig.plugins,
  optimizeDeps,
  test: {
    // services and browsers start slowly on a busy machine
    hookTimeout: 120_000,
    // several worktrees are tested at once while people work; a whole run may take the machine
    maxWorkers: process.env.CI ? undefined : 2,
    testTimeout: 60_000,
    // what failed once on a crowded machine is tried again; what fails twice has failed
    retry: process.env.CI ? 1 : 0,
    expect: { poll: { timeout: 10_000 } },
    setupFiles: ['tests/fixtures/patience.ts'],
    projects: [
      // the files share their modules: importing the server and the SDK for each one took three quarters of the time
      // a log line written just after a file's last test would fail the run if it had to go through Vitest's reporter
      { extends: true, test: { name: 'node', environment: 'node', include: node, isolate: false, disableConsoleIntercept: true } },
      {
        extends: true,
        plugins: [pageTests(viteConfig)],
        test: {
          name: 'page',
          include: ['src/**/*.test.ts'],
          exclude: node,
          setupFiles: ['tests/fixtures/emptyStorage.ts', 'tests/fixtures/frames.ts', 'tests/fixtures/elementLocators.ts'],
          browser: {
            enabled: true,
            headless: true,
            commands: { getServerUrl },
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium(), args: chromiumArguments } }),
            viewport: { width: 1280, height: 800 },
            instances: [
              { browser: 'chromium', exclude: [...node, ...withDevices] },
              // a browser of their own with one page: what they send is timed, and others would get in between
              { browser: 'chromium', name: 'page with devices', include: withDevices, fileParallelism: false },
            ],
          },
        },
      },
    ],
  },
});
