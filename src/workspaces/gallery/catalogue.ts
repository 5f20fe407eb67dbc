import type { GalleryTemplate, Uuid } from '../../shared/records';

export function filterTemplates<Template extends Pick<GalleryTemplate, 'name' | 'description'>>(
  templates: readonly Template[],
  query: string,
) {
  const text = query.trim().toLowerCase();
  return templates.filter(({ name, description }) => [name, description].some((value) => (value ?? '').toLowerCase().includes(text)));
}

/** Returns the items in the order of the uuids. Leaves out unknown uuids. */
export const resolveReferences = <Item extends { uuid: Uuid }>(uuids: readonly Uuid[], items: readonly Item[]) =>
  uuids.flatMap((uuid) => items.find((item) => item.uuid === uuid) ?? []);
