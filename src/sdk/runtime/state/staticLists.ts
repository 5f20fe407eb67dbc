import type { StorageHandler, StorageHandlers, TavrinFetch } from '../../types';

const URLS = { ELEMENTCATEGORIES: 'elementcategories', BACKGROUNDS: 'backgrounds' } as const;
export type StaticList = keyof typeof URLS;
const kinds = Object.keys(URLS) as StaticList[];

export const isStaticList = (kind: string): kind is StaticList => kind in URLS;

interface Dependencies {
  storageHandlers: StorageHandlers;
  tavrinFetch: Pick<TavrinFetch, 'get'>;
}

/** Loads the lists that are the same for all users. Every start requests them, because no screen can be rendered without them. */
export function makeStaticLists({ storageHandlers, tavrinFetch }: Dependencies) {
  /** Completed and pending requests. Failed ones are removed, so that the next caller tries again. */
  const requests: Partial<Record<StaticList, Promise<unknown[]>>> = {};

  function request(kind: StaticList): Promise<unknown[]> {
    const known = requests[kind];
    if (known) return known;
    const response: Promise<unknown[]> = tavrinFetch.get(URLS[kind]);
    requests[kind] = response;
    response.catch(() => {
      if (requests[kind] === response) delete requests[kind];
    });
    return response;
  }

  async function save(kind: StaticList) {
    try {
      const values = await requests[kind];
      if (values) await (storageHandlers[kind] as StorageHandler).save({}, values);
    } catch {
      // the next start requests them again
    }
  }

  return {
    request,
    requestAll: () => void kinds.map(request),
    /** Sets the values as if they had come from the server. */
    provide(kind: StaticList, values: unknown[]) {
      requests[kind] = Promise.resolve(values);
    },
    /** Stores the responses for the next start. */
    saveAll: () => Promise.all(kinds.map(save)),
  };
}
export type StaticLists = ReturnType<typeof makeStaticLists>;
