import type { KeyValueStorage } from '../binding/contracts';

/** Keeps the name of the tab while it reloads. A copy of the tab gets a name of its own. */
const storageKey = 'tavrin-tab';

/** Names this tab, and tells which others are open. */
export function nameTab(storage: KeyValueStorage) {
  const ownName = storage.getItem(storageKey) ?? `${storageKey}-${Math.random()}`;
  storage.removeItem(storageKey);
  addEventListener('pagehide', () => storage.setItem(storageKey, ownName));

  // other tabs see that this one is open until it is closed or ended
  void navigator.locks?.request(ownName, () => new Promise(() => {})).catch(console.info);

  let openTabs: unknown[] = [];
  async function findOpenTabs() {
    const locks = await navigator.locks?.query().catch(console.info);
    openTabs = locks?.held?.map(({ name }) => name) ?? [];
  }
  const whenKnown = findOpenTabs();
  // other tabs may have been opened or closed
  for (const type of ['focus', 'storage']) addEventListener(type, () => void findOpenTabs());

  return {
    ownName,
    /** Until then, no other tab seems to be open. */
    whenKnown,
    isOpen: (name: string | undefined) => openTabs.includes(name),
  };
}
