// Compares every translation with its English text.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { parse, TYPE } from '@formatjs/icu-messageformat-parser';
import { memoize } from 'lodash-es';

/**
 * The server sends the refusals with an error, so only their translations are part of the client. The texts of mails are not part of it in
 * any language.
 */
export const SERVER_TEXTS = ['mails.json', 'refusals.json'];

const jsonFilesIn = (root, language) =>
  readdirSync(join(root, 'localization', language))
    .filter((name) => name.endsWith('.json'))
    .map((name) => `localization/${language}/${name}`);
const read = (root, file) => JSON.parse(readFileSync(join(root, file), 'utf8'));

function* nodesOf(nodes) {
  for (const node of nodes) {
    yield node;
    for (const { value } of Object.values(node.options ?? {})) yield* nodesOf(value);
  }
}

const parseText = (text) => [...nodesOf(parse(text, { ignoreTag: true }))];
const listed = (values) => [...new Set(values)].sort().join(', ') || 'none';
const placeholdersOf = (nodes) =>
  listed(nodes.filter(({ type }) => type !== TYPE.literal && type !== TYPE.pound).map(({ value }) => value));
const markupOf = (text) => listed(text.match(/<\/?[a-z][^<>]*>/gi) ?? []);

/** Returns the plural forms for integers below a million. French has another one for millions. */
const pluralFormsOf = memoize((language) => {
  const rules = new Intl.PluralRules(language);
  return new Set(Array.from({ length: 120 }, (_, count) => rules.select(count)));
});

/** Returns the problem with a translation, or nothing. */
export function findTranslationFault(text, english, language) {
  if (english === undefined) return 'has no English text';
  if (typeof text !== 'string' || (english.trim() && !text.trim())) return 'is empty';
  let nodes;
  try {
    nodes = parseText(text);
  } catch (error) {
    return `is no valid message (${error.message})`;
  }
  const [placeholders, wanted] = [placeholdersOf(nodes), placeholdersOf(parseText(english))];
  if (placeholders !== wanted) return `has the placeholders ${placeholders} in place of ${wanted}`;
  if (markupOf(text) !== markupOf(english)) return `has the markup ${markupOf(text)} in place of ${markupOf(english)}`;
  for (const { options, pluralType } of nodes.filter(({ type }) => type === TYPE.plural)) {
    // "=1" can replace a form that only applies to the number one
    const isCovered = (form) => form in options || (form === 'one' && '=1' in options && language !== 'ru');
    const missing = pluralType === 'cardinal' ? [...pluralFormsOf(language)].filter((form) => !isCovered(form)) : [];
    if (missing.length > 0) return `lacks the plural forms ${listed(missing)}`;
  }
  return undefined;
}

function checkAll(root) {
  const english = Object.assign({}, ...jsonFilesIn(root, 'en').map((file) => read(root, file)));
  return readdirSync(join(root, 'localization'))
    .filter((language) => language !== 'en')
    .flatMap((language) =>
      jsonFilesIn(root, language).map((file) => ({
        file,
        rows: Object.entries(read(root, file)).map(([id, text]) => ({
          id,
          text,
          fault: findTranslationFault(text, english[id], language),
        })),
      })),
    );
}

export const findTranslationFaults = (root) =>
  checkAll(root).flatMap(({ file, rows }) => rows.filter(({ fault }) => fault).map(({ id, fault }) => `${file}: "${id}" ${fault}.`));

/** Removes translations of texts that have changed. The English text is shown until they are translated again. */
export function dropStaleTranslations(root) {
  for (const { file, rows } of checkAll(root)) {
    const sound = rows.filter(({ fault }) => !fault);
    if (sound.length === rows.length) continue;
    writeFileSync(join(root, file), `${JSON.stringify(Object.fromEntries(sound.map(({ id, text }) => [id, text])), null, 2)}\n`);
  }
}
