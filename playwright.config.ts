import { defineConfig } from '@playwright/test';
import { chromiumArguments, ensureChromium } from './scripts/chromium.mjs';

/** Journeys through the built client and the local service; each worker has a service of its own. */
export default defineConfig({
  testDir: 'tests/journeys',
  fullyParallel: true,
  workers: 5,
  // waits end as soon as what they wait for is there; on a crowded machine a screen takes its time
  timeout: 120_000,
  expect: { timeout: 30_000 },
  retries: process.env.CI ? 1 : 0,
  outputDir: '.cache/journeys',
  use: {
    launchOptions: { executablePath: ensureChromium(), args: chromiumArguments },
    viewport: { width: 1440, height: 900 },
    actionTimeout: 30_000,
    // recording a trace doubles the time of a journey: ask for one with `--trace=on`
    trace: 'on-first-retry',
    screenshot: 'only-on-failure',
  },
});
