import { expect, it } from 'vitest';
import { findIcons } from './icons';

it('finds icons by the beginnings of words, matching names first, and uses the names of the client', () => {
  expect(findIcons('').length).toBeGreaterThan(1000);
  const [plane, ...others] = findIcons(' Plane');
  expect(plane).toEqual({ objectID: 'plane', name: 'plane', css_class: 'fa-plane' });
  expect(others.map(({ css_class }) => css_class)).toContain('lucide-plane-takeoff');
  expect(findIcons('flight').map(({ name }) => name)).toContain('drone');
  expect(findIcons('plane takeoff').map(({ name }) => name)).toContain('plane takeoff');
  expect(findIcons('no such icon')).toEqual([]);
});
