import { noop } from 'lodash-es';
import type { OfflineStore } from '../types';

const KEY = 'opened-links';
/** The server reads no more of them. */
const MOST_LINKS = 100;

/**
 * The short ids of the published lists that were opened by their links, newest first. Every request names them, because the server opens
 * these lists only by their links. They are stored for queued changes, which are sent before a page opens the link again.
 */
export function makeOpenedLinks({ keyValueStore }: Pick<OfflineStore, 'keyValueStore'>) {
  let links = keyValueStore.getItem<string>(KEY).then(
    (stored) => stored?.split(',') ?? [],
    (): string[] => [],
  );
  return {
    get: () => links,
    async open(shortId: string) {
      links = links.then((held) => [shortId, ...held.filter((other) => other !== shortId)].slice(0, MOST_LINKS));
      // without a store, they are known as long as a page is open
      await keyValueStore.setItem(KEY, (await links).join()).catch(noop);
      return null;
    },
  };
}
