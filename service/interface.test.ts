import { expect, it } from 'vitest';
import families from './interface.json';
import { routes } from './service';

const shapeOf = (endpoint: string) => endpoint.replace(/:\w+/g, ':');

/** So that no change of a route, or of the right that it requires, goes unnoticed by clients. */
it('has exactly the routes of interface.json, with the same rights', () => {
  const listed = Object.values(families).flatMap((family) =>
    Object.entries(family).map(([route, access]) => `${shapeOf(route)} ${access}`),
  );
  const built = routes
    .filter(({ path }) => /^\/(api\/v1\/|alive$)/.test(path))
    .map(({ method, path, access }) => `${shapeOf(`${method} ${path}`)} ${access}`);
  expect(built.sort()).toEqual(listed.sort());
});
