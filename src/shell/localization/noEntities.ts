/** Replaces the entity tables of the HTML parser, because the browser decodes entities: see `sanitizer.ts`. */
export const [htmlDecodeTree, xmlDecodeTree] = [null, null];
export const DecodingMode = {};
export class EntityDecoder {}
