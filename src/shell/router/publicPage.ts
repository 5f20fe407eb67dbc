import type { DockSettings } from '../../ui/contracts';

type Names = string | null | undefined;

export const splitNames = (names: Names) => (names ?? '').split(',').filter(Boolean);

/** Reads the docked dialogs from the URL of a public list: on the left, on the right, or closed. */
export function getDockSettingsFromUrl(address: { dockLeft: Names; dockRight: Names; keys: readonly string[] }) {
  const left = splitNames(address.dockLeft);
  const right = splitNames(address.dockRight);

  return Object.fromEntries(
    address.keys.map((key): [string, DockSettings] => {
      if (left.includes(key)) return [key, { sortOrder: left.indexOf(key), isOpen: true, dockMode: 'innerLeft' }];
      if (right.includes(key)) return [key, { sortOrder: right.indexOf(key), isOpen: true, dockMode: 'innerRight' }];
      return [key, { sortOrder: 0, isOpen: false, dockMode: 'none' }];
    }),
  );
}
