/** Maps the names of types in a description to the values that they accept. */
interface TypeWords {
  number: number;
  string: string;
  /** Anything except null and primitive values. Includes arrays and functions. */
  object: object;
  array: number[];
  function: (...values: never[]) => unknown;
  boolean: boolean;
  absent: undefined;
  null: null;
  any: unknown;
}

type TypeWord = keyof TypeWords;

export interface Description {
  type?: TypeWord | readonly TypeWord[];
  /** Used if the parameter is missing. The default can also be undefined. */
  default?: unknown;
  /**
   * The value is only rejected if this returns false, not another falsy value. The second parameter contains all parameters of the
   * caller.
   */
  isValid?(value: unknown, given: Record<string, unknown>): unknown;
}

export type Descriptions = Record<string, Description>;

type Word<Type> = Type extends readonly (infer Each)[] ? Each : Type;
type Value<Each extends Description> = Each extends { type: infer Type } ? TypeWords[Word<Type> & TypeWord] : unknown;

/** The type of the validated parameters. */
export type Parameters<All extends Descriptions> = { [Name in keyof All]: Value<All[Name]> };

const accepts: Record<string, (value: unknown) => boolean> = {
  number: (value) => typeof value === 'number',
  string: (value) => typeof value === 'string',
  object: (value) => (typeof value === 'object' && value !== null) || typeof value === 'function',
  array: Array.isArray,
  function: (value) => typeof value === 'function',
  boolean: (value) => typeof value === 'boolean',
  absent: (value) => value === undefined,
  null: (value) => value === null,
  any: () => true,
};

function requireType(name: string, value: unknown, words: string[]) {
  const refuse = (message: string) => {
    console.error('error validating', name, 'with value:', value);
    throw new Error(message);
  };
  for (const word of words) {
    const accept = accepts[word.toLowerCase()];
    if (!accept) refuse(`Unsupported type: ${word}`);
    else if (accept(value)) return;
  }
  refuse(`${name} is not of type ${words.join(' or ')}`);
}

/** Returns a copy of the parameters with their defaults. Throws at the first invalid one. */
export function validate<const All extends Descriptions, Given extends object>(
  given: Given | undefined,
  descriptions: All,
): Given & Parameters<All> {
  if (!descriptions) throw new Error('paramDescriptions is required');
  const parameters: Record<string, unknown> = { ...given };

  for (const name of Object.keys(parameters)) {
    if (!Object.hasOwn(descriptions, name)) console.warn('You passed an unexpected parameter:', name, new Error().stack);
  }

  for (const [name, description] of Object.entries(descriptions)) {
    if (!description || Object.keys(description).length === 0) {
      console.warn('Invalid description of parameter. ', name);
      continue;
    }
    const words = [description.type ?? []].flat() as string[];
    if (parameters[name] === undefined) {
      if ('default' in description) {
        parameters[name] = description.default;
      } else if (!words.some((word) => word.toLowerCase() === 'absent')) {
        console.error('invalid parameters', parameters);
        throw new Error(`${name} is required`);
      }
    }
    const value = parameters[name];
    if (words.length > 0) requireType(name, value, words);
    if (description.isValid?.(value, { ...given }) === false) throw new Error(`${name} did not pass custom check`);
  }
  return parameters as Given & Parameters<All>;
}
