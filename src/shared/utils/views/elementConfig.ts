import type { ElementConfig, ListElement } from '../../records';

/** The settings of a view contain the configuration of each field under its uuid. Undefined if the field has none yet. */
export const readElementConfig = (settings: Readonly<Record<string, unknown>>, { uuid }: Pick<ListElement, 'uuid'>) =>
  settings[uuid] as ElementConfig | undefined;
