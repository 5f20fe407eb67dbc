import type { Plugin } from 'vite';

/**
 * Adds links for the texts and for the data SDK's worker to the page, so that they load together with the page's script, which needs both
 * immediately.
 */
export const earlyFiles = (): Plugin => ({
  name: 'tavrin-early-files',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(_html, { bundle = {} }) {
      const find = (name: RegExp) => {
        const file = Object.keys(bundle).find((path) => name.test(path));
        if (!file) throw new Error(`The build has no file ${name}, which the page needs early.`);
        return `/${file}`;
      };
      return [
        {
          tag: 'link',
          attrs: { rel: 'preload', as: 'fetch', crossorigin: true, href: find(/^localization\/locale-en\.json$/) },
          injectTo: 'head',
        },
        { tag: 'link', attrs: { rel: 'modulepreload', href: find(/^assets\/worker-[\w-]+\.js$/) }, injectTo: 'head' },
      ];
    },
  },
});
