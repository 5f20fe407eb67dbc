import type { GalleryTemplate, Uuid } from '../../shared/records';
import { isFoundBy } from '../../shared/utils/foldText';

export function filterTemplates<Template extends Pick<GalleryTemplate, 'name' | 'description'>>(
  templates: readonly Template[],
  query: string,
) {
  return templates.filter(({ name, description }) => [name, description].some((value) => isFoundBy(query.trim(), value)));
}

/** Returns the items in the order of the uuids. Leaves out unknown uuids. */
export const resolveReferences = <Item extends { uuid: Uuid }>(uuids: readonly Uuid[], items: readonly Item[]) =>
  uuids.flatMap((uuid) => items.find((item) => item.uuid === uuid) ?? []);
