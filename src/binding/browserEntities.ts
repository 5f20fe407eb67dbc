// The build replaces the package `entities` by this file in the Markdown parser, because browsers already contain its tables.
let decoder: HTMLTextAreaElement | undefined;

/** Decodes a single named entity, such as "&amp;". Returns all other texts unchanged. */
export function decodeHTMLStrict(entity: string): string {
  if (!/^&[a-z][a-z0-9]*;$/i.test(entity)) return entity;
  decoder ??= document.createElement('textarea');
  decoder.innerHTML = entity;
  // Browsers also decode the beginning of an unknown name: "&notit;" becomes "¬it;".
  return decoder.value.endsWith(';') && entity !== '&semi;' ? entity : decoder.value;
}
