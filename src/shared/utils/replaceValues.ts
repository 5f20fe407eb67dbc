import { get, isPlainObject, set } from 'lodash-es';
import { produceState } from '../produceState';

type Path = (string | number)[];
type Condition = (value: unknown) => boolean;

/** Returns the paths of all values that match. Does not search inside of matches. */
function findPathsToMatches(value: unknown, condition: Condition, path: Path = [], paths: Path[] = []): Path[] {
  const replacement = condition(value);
  if (typeof replacement !== 'boolean') console.warn('findPathsToMatches: Expected condition to return a boolean. Got', replacement);

  if (replacement) {
    paths.push(path);
  } else if (Array.isArray(value) || isPlainObject(value)) {
    const keys = Array.isArray(value) ? value.keys() : Object.keys(value as object);
    for (const key of keys) findPathsToMatches((value as Record<string | number, unknown>)[key], condition, [...path, key], paths);
  }
  return paths;
}

const valueAt = (input: unknown, path: Path) => (path.length ? get(input, path) : input);

function putAt<Input>(input: Input, paths: Path[], values: unknown[]): Input {
  // the input itself has matched, so there are no other matches
  if (paths[0]?.length === 0) return values[0] as Input;
  return produceState(input, (draft: unknown) => {
    paths.forEach((path, index) => {
      set(draft as object, path, values[index]);
    });
  });
}

/** Returns a copy in which all matching values are replaced. Parts without a match are shared with the input. */
export function replaceValuesThatMatchRecursively<Input, Match>({
  input,
  condition,
  replace,
}: {
  input: Input;
  condition: Condition;
  replace: (value: Match) => unknown;
}): Input {
  const paths = findPathsToMatches(input, condition);
  if (!paths.length) return input;
  return putAt(
    input,
    paths,
    paths.map((path) => replace(valueAt(input, path) as Match)),
  );
}

/** The functions of the promise library that the caller must provide. */
interface PromiseFacility {
  resolve<Value>(value: Value): Promise<Value>;
  all(values: unknown[]): Promise<unknown[]>;
}

/** Like the function above, for asynchronous replacements. All of them are requested at the same time. */
export function asyncReplaceValuesThatMatchRecursively<Input, Match>({
  Promise: facility = Promise,
  input,
  condition,
  replace,
}: {
  Promise?: PromiseFacility;
  input: Input;
  condition: Condition;
  replace: (value: Match) => PromiseLike<unknown>;
}): Promise<Input> {
  const paths = findPathsToMatches(input, condition);
  if (!paths.length) return facility.resolve(input);
  return facility.all(paths.map((path) => replace(valueAt(input, path) as Match))).then((values) => putAt(input, paths, values));
}
