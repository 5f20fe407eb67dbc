import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

/**
 * Provides the style sheets in `styles/themes/` at `/css/<theme>.css`, in development and in the build. The page only loads the theme
 * it needs.
 */
export function themes(root: string): Plugin {
  const folder = join(root, 'styles/themes');
  return {
    name: 'tavrin-themes',
    generateBundle() {
      for (const file of readdirSync(folder)) {
        this.emitFile({ type: 'asset', fileName: `css/${file}`, source: readFileSync(join(folder, file), 'utf8') });
      }
    },
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const name = request.url?.match(/^(?:\/styles)?\/css\/([\w-]+\.css)/)?.[1];
        if (!name || !existsSync(join(folder, name))) return next();
        response.setHeader('content-type', 'text/css');
        response.end(readFileSync(join(folder, name)));
      });
    },
  };
}
