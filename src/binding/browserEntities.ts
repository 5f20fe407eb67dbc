// The build gives this file to the markdown parser in place of the package `entities`, whose tables the browser has already.
let decoder: HTMLTextAreaElement | undefined;

/** Decodes one named entity, such as "&amp;". Anything else comes back unchanged. */
export function decodeHTMLStrict(entity: string): string {
  if (!/^&[a-z][a-z0-9]*;$/i.test(entity)) return entity;
  decoder ??= document.createElement('textarea');
  decoder.innerHTML = entity;
  // Browsers also decode the beginning of an unknown name: "&notit;" becomes "¬it;".
  return decoder.value.endsWith(';') && entity !== '&semi;' ? entity : decoder.value;
}
