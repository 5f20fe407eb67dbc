/** In place of the tables that the tokenizer would bring: the browser knows what entities mean, see `sanitizer.ts`. */
export const [htmlDecodeTree, xmlDecodeTree] = [null, null];
export const DecodingMode = {};
export class EntityDecoder {}
