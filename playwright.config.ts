import { defineConfig } from '@playwright/test';
import { ensureChromium } from './scripts/chromium.mjs';

/** Journeys through the built client and the local service; each worker has a service of its own. */
export default defineConfig({
  testDir: 'tests/journeys',
  fullyParallel: true,
  workers: 4,
  timeout: 60_000,
  // the first screen takes its time on a crowded machine
  expect: { timeout: 15_000 },
  retries: process.env.CI ? 1 : 0,
  outputDir: '.cache/journeys',
  use: {
    launchOptions: { executablePath: ensureChromium() },
    viewport: { width: 1440, height: 900 },
    trace: 'retain-on-failure',
  },
});
