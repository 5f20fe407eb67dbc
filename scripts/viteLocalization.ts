import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';
import { findTranslationFaults } from './checkTranslations.mjs';

/** Texts of one language: the files of all areas as one. The same id in two of them is an error that names both. */
function readTexts(folder: string): Record<string, string> {
  const texts: Record<string, string> = {};
  const origin = new Map<string, string>();
  for (const file of readdirSync(folder).sort()) {
    if (!file.endsWith('.json')) continue;
    for (const [id, text] of Object.entries(JSON.parse(readFileSync(join(folder, file), 'utf8')) as Record<string, string>)) {
      if (origin.has(id)) throw new Error(`The text "${id}" stands in ${join(folder, origin.get(id)!)} and in ${join(folder, file)}.`);
      origin.set(id, file);
      texts[id] = text;
    }
  }
  return texts;
}

/** Serves and builds `/localization/locale-<language>.json` from the areas' files in `localization/<language>/`. */
export function localization(root: string): Plugin {
  const folderOf = (language: string) => join(root, 'localization', language);
  return {
    name: 'tavrin-localization',
    generateBundle() {
      const faults = findTranslationFaults(root);
      if (faults.length > 0) this.error(faults.join('\n'));
      for (const language of readdirSync(join(root, 'localization'))) {
        this.emitFile({
          type: 'asset',
          fileName: `localization/locale-${language}.json`,
          source: JSON.stringify(readTexts(folderOf(language))),
        });
      }
    },
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const language = request.url?.match(/^\/localization\/locale-([a-z-]+)\.json/i)?.[1];
        if (!language || !existsSync(folderOf(language))) return next();
        response.setHeader('content-type', 'application/json');
        response.end(JSON.stringify(readTexts(folderOf(language))));
      });
    },
  };
}
