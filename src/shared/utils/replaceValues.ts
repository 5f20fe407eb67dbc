import { get, isPlainObject, set } from 'lodash-es';
import { produceState } from '../produceState';

type Path = (string | number)[];
type Condition = (value: unknown) => boolean;

/** Where the values are that meet the condition, from the top down. What lies inside a match is not searched. */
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
  // the input itself matched, so there is no other match
  if (paths[0]?.length === 0) return values[0] as Input;
  return produceState(input, (draft: unknown) => {
    paths.forEach((path, index) => {
      set(draft as object, path, values[index]);
    });
  });
}

/** A copy with other values in place of those that match. Branches without a match are shared with the input. */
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

/** The functions that the caller's promise library must provide. */
interface PromiseFacility {
  resolve<Value>(value: Value): Promise<Value>;
  all(values: unknown[]): Promise<unknown[]>;
}

/** The same with values that arrive later; all are asked for at once. */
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
