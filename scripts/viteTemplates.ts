import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

/** Comments go, and the indentation between tags, which is drawn as one space whatever its length. */
const shorten = (markup: string) => markup.replace(/<!--[\s\S]*?-->/g, '').replace(/\s*\n\s*/g, '\n');

/** Bundles templates without what only people need, and serves them to tests at the address at which screens ask for them. */
export function templates(root: string): Plugin {
  return {
    name: 'tavrin-templates',
    enforce: 'pre',
    load(id) {
      const [file, query] = id.split('?');
      if (query !== 'raw' || !file.startsWith(join(root, 'templates/')) || !file.endsWith('.html')) return null;
      return { code: `export default ${JSON.stringify(shorten(readFileSync(file, 'utf8')))}`, moduleType: 'js' };
    },
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const path = request.url?.match(/^\/templates\/[\w/-]+(?=$|\?)/)?.[0];
        const file = path && [`${path}.html`, `${path}.later.html`].map((name) => join(root, name)).find(existsSync);
        if (!file) return next();
        response.setHeader('content-type', 'text/html; charset=utf-8');
        response.end(readFileSync(file));
      });
    },
  };
}
