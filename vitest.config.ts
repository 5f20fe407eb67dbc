import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findChromium } from './scripts/chromium.mjs';
import viteConfig from './vite.config.ts';

const node = ['src/shared/**/*.test.ts', 'src/sdk/**/*.test.ts', 'service/**/*.test.ts', 'scripts/**/*.test.ts'];

export default defineConfig({
  cacheDir: '.cache/vite',
  plugins: viteConfig.plugins,
  // test files included: a package that is found late reloads the page in the middle of a test
  optimizeDeps: { entries: ['index.html', 'src/**/*.ts'] },
  test: {
    projects: [
      { extends: true, test: { name: 'node', environment: 'node', include: node } },
      {
        extends: true,
        test: {
          name: 'page',
          include: ['src/**/*.test.ts'],
          exclude: node,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium() } }),
            instances: [{ browser: 'chromium', viewport: { width: 1280, height: 800 } }],
          },
        },
      },
    ],
  },
});
