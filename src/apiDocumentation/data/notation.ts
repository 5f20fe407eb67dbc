/** The short form in which types and routes are written. `build.ts` turns it into the records that the pages show. */

/** A builtin name or a type's name, with "[]" for an array of it; an object by its fields; or an array of such objects. */
export type Shape = string | Fields | [Fields];

/** A key that ends in "?" may be absent. In descriptions, backticks mark code. A member that can be null says so. */
export interface Fields {
  [key: string]: [shape: Shape, description: string, example?: unknown];
}

export type TypeNotation = { description: string; example?: unknown } & (
  | { is: string | Fields }
  | { members: [value: string | number, description: string][] }
);

export interface RouteNotation {
  /** A literal: deep links use it. */
  id: string;
  /** Method and path below /api/v1/. */
  call: string;
  title: string;
  /** One text per paragraph. */
  description: string[];
  /** Parameters that the path does not name. */
  query?: string[];
  body?: Shape;
  /** A body that is not JSON. */
  rawBody?: { contentType: string; text: string };
  /** The JSON of a response with status 200, or another kind of success. */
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
