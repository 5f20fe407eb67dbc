/** The short notation for types and routes. `build.ts` converts it into the records that the pages show. */

/** The name of a type, with "[]" for an array of it, an object with its fields, or an array of such objects. */
export type Shape = string | Fields | [Fields];

/** Keys that end in "?" are optional. In descriptions, backticks mark code. The description also says if a value can be null. */
export interface Fields {
  [key: string]: [shape: Shape, description: string, example?: unknown];
}

export type TypeNotation = { description: string; example?: unknown } & (
  | { is: string | Fields }
  | { members: [value: string | number, description: string][] }
);

export interface RouteNotation {
  /** Never change an id, because deep links use it. */
  id: string;
  /** The method, and the path below /api/v1/. */
  call: string;
  title: string;
  /** One string per paragraph. */
  description: string[];
  /** Parameters that are not part of the path. */
  query?: string[];
  body?: Shape;
  /** A body that is not JSON. */
  rawBody?: { contentType: string; text: string };
  /** The JSON of a response with status 200, or a different successful response. */
  returns: Shape | Success;
  errors?: number[];
}

export class Success {
  constructor(
    readonly statusCode: number,
    readonly description: string,
    readonly headers: Record<string, string> = {},
  ) {}
}

export const noContent = new Success(204, 'The response has no body.');
