import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { defineConfig, type Plugin } from 'vite';
import { earlyFiles } from './scripts/viteEarlyFiles.ts';
import { loading } from './scripts/viteLoading.ts';
import { localization } from './scripts/viteLocalization.ts';
import { spreadSelectors } from './scripts/viteSelectors.ts';
import { themes } from './scripts/viteThemes.ts';

const root = fileURLToPath(new URL('.', import.meta.url));

/** The date library's own locale files load a second copy of it; these load the one that the client uses. */
const oneMoment = (): Plugin => ({
  name: 'tavrin-one-moment',
  enforce: 'pre',
  // the service loads the package itself
  applyToEnvironment: (environment) => environment.config.consumer === 'client',
  resolveId(source, importer) {
    if (source.startsWith('moment/locale/')) return this.resolve(source.replace('moment/locale/', 'moment/dist/locale/'), importer);
    return null;
  },
});

/** The sanitizer's tokenizer and the markdown parser get no tables of entities: they are large, and the browser has them. */
const noEntities = (): Plugin => ({
  name: 'tavrin-no-entities',
  enforce: 'pre',
  resolveId(source, importer) {
    if (source === 'entities/decode' && importer?.includes('/htmlparser2/')) return join(root, 'src/shell/localization/noEntities.ts');
    const isOfPage = this.environment.config.consumer === 'client';
    return isOfPage && source === 'entities' && importer?.includes('/markdown-it/') ? join(root, 'src/binding/browserEntities.ts') : null;
  },
});

/** The element wrapper without its own reading of selectors and its own promises: browsers have both. Tests get the former back. */
const leanWrapper = (): Plugin => ({
  name: 'tavrin-lean-wrapper',
  enforce: 'pre',
  resolveId(source, importer) {
    if (!importer?.includes('/jquery/src/')) return null;
    if (source.endsWith('/selector.js')) return this.resolve('jquery/src/selector-native.js');
    return source.endsWith('/core/ready.js') ? this.resolve('jquery/src/core/ready-no-deferred.js') : null;
  },
});

/** The optimizer finds neither these nor a package that is first used late, and then reloads the page in the middle of a test. */
export const optimizeDeps = {
  exclude: ['jquery'],
  entries: ['index.html', 'src/**/*.ts'],
  include: ['de', 'es', 'fr', 'it', 'ja', 'ko', 'pt', 'ru', 'zh-cn'].map((locale) => `moment/dist/locale/${locale}.js`),
};

export default defineConfig({
  root,
  cacheDir: '.cache/vite',
  // the service answers addresses that are no files, with the index page or an error
  appType: 'custom',
  html: { cspNonce: 'TAVRIN_NONCE' },
  plugins: [oneMoment(), noEntities(), leanWrapper(), localization(root), loading(root), themes(root), earlyFiles()],
  worker: { format: 'es', plugins: () => [oneMoment()] },
  optimizeDeps,
  css: { postcss: { plugins: [spreadSelectors()] } },
  build: {
    outDir: 'dist/client',
    target: 'es2023',
    assetsInlineLimit: 0,
    manifest: true,
    // `npm test` holds what the first screen weighs
    chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
    rolldownOptions: {
      input: join(root, 'index.html'),
    },
  },
});
