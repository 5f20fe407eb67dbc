import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';
import { findTranslationFaults, SERVER_TEXTS } from './checkTranslations.mjs';

/** Merges the texts of a language from all areas. Throws if two files contain the same id. */
function readTexts(folder: string): Record<string, string> {
  const texts: Record<string, string> = {};
  const origin = new Map<string, string>();
  for (const file of readdirSync(folder).sort()) {
    if (!file.endsWith('.json') || SERVER_TEXTS.includes(file)) continue;
    for (const [id, text] of Object.entries(JSON.parse(readFileSync(join(folder, file), 'utf8')) as Record<string, string>)) {
      if (origin.has(id)) throw new Error(`The text "${id}" stands in ${join(folder, origin.get(id)!)} and in ${join(folder, file)}.`);
      origin.set(id, file);
      texts[id] = text;
    }
  }
  // in this order, similar texts stand together and compress better
  return Object.fromEntries(Object.entries(texts).sort(([one], [other]) => (one < other ? -1 : 1)));
}

/** Creates `/localization/locale-<language>.json` from the files in `localization/<language>/`, in development and in the build. */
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
