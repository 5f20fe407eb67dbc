import { sortBy } from 'lodash-es';
import { viewTypes } from '../../shared/constants/views';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { View } from '../../shared/records';
import { type ValidatedParameters, validateParameters } from '../../shared/utils/validateParameters';
import { hasAllId } from '../hasAllId';
import type { Loaders, LoaderTools } from '../types';
import { makeLoaderRules } from './loaderRules';

const allId = { type: ['string', 'number', 'null', 'undefined'] } as const;
export const wish = {
  /** "any" is the type that was used last. */
  viewType: allId,
  similarViewAllId: allId,
  /** Creates a view of this type if there is none, instead of opening another view. */
  autoCreatePreferredViewType: { type: ['boolean', 'undefined'] },
} as const;

/** These views show nothing until all entries are loaded, so the entries are loaded together with the view. */
const TYPES_WITH_ALL_ENTRIES: readonly number[] = [viewTypes.OUTLINE, viewTypes.MINDMAP_V2];

/** Loads the views of a list, and chooses the one to open. The choice is stored for the next time. */
export default (tools: LoaderTools): Loaders => {
  const { connectionChecker, inMemoryDb, optimisticState, tavrinFetch } = tools;
  const rules = makeLoaderRules(tools);

  const urlOf = (listId: number, path = '') => tavrinFetch.buildUrl(`users/me/lists/:listAllId/views${path}`, { listAllId: listId });
  const getLastUsed = (listId: number): string | undefined => rules.peek('LAST_USED_VIEW_UUID_PER_LIST', { listId });
  /** Excludes removed views. */
  const getHeld = (listId: number): View[] =>
    Object.values<View>(rules.peek('VIEWS', { listId }) ?? {}).filter(({ deprecated_at }) => !deprecated_at);

  type Wish = ValidatedParameters<typeof wish>;

  function pickOffline(listId: number, { viewType, similarViewAllId }: Wish): View {
    const views = getHeld(listId);
    const isWanted = (view: View) => (similarViewAllId ? hasAllId(view, similarViewAllId) : view.type === viewType);
    const lastUsed = getLastUsed(listId);
    const view = views.find(isWanted) ?? views.find(({ uuid }) => uuid === lastUsed);
    if (!view) throw TavrinErrorCodes.NOT_FOUND;
    if (view.id && rules.peek('CURRENT_USER')) {
      // For the user's other devices. They are not notified without a connection.
      tavrinFetch.put(urlOf(listId, '/preferred'), { viewId: view.id }).catch(() => {});
    }
    return view;
  }

  function askForPreferred(listId: number, { viewType, similarViewAllId, autoCreatePreferredViewType }: Wish): Promise<View> {
    const isOpen = (viewType ?? 'any') === 'any';
    const query = {
      viewType,
      similarViewAllId: similarViewAllId || (isOpen ? getLastUsed(listId) : undefined),
      autoCreatePreferredViewType,
    };
    return tavrinFetch.get(urlOf(listId, '/preferred'), { query });
  }

  async function pickOnServer(listId: number, wanted: Wish): Promise<View> {
    try {
      return await askForPreferred(listId, wanted);
    } catch (error) {
      const [first] = getHeld(listId);
      if (!first) throw error;
      return first;
    }
  }

  async function pick(listId: number, wanted: Wish): Promise<View> {
    if (!inMemoryDb.isListAvailableOffline({ listId })) {
      return pickOnServer(listId, wanted).catch((error) => {
        try {
          return pickOffline(listId, wanted);
        } catch {
          throw error;
        }
      });
    }
    const { similarViewAllId } = wanted;
    if (similarViewAllId && connectionChecker.isOnline() && !getHeld(listId).some((view) => hasAllId(view, similarViewAllId))) {
      // A view that was just created may not have arrived yet. Without the request, the last used view would open in its place, and might
      // be edited by mistake.
      const view = await askForPreferred(listId, wanted).catch(() => undefined);
      if (view && hasAllId(view, similarViewAllId)) {
        // A page that has loaded the views already would take this one for a deleted one, and open another.
        await optimisticState.onListViewsArrived({ listId, listViews: [view] });
        return view;
      }
    }
    try {
      const view = pickOffline(listId, wanted);
      const { viewType, autoCreatePreferredViewType } = wanted;
      if (viewType === 'any' || view.type === viewType || !autoCreatePreferredViewType) return view;
    } catch {
      // the server may have another view
    }
    return pickOnServer(listId, wanted);
  }

  return {
    VIEWS: {
      load: ({ listId }) =>
        rules.offlineFirst<View[]>(
          { listId },
          {
            async offline() {
              await rules.readFromList('VIEWS', { listId });
              return sortBy(getHeld(listId), 'sortOrder');
            },
            server: () =>
              rules.askAndKeep<View[]>(
                () => tavrinFetch.get(urlOf(listId)),
                (views) => inMemoryDb.update('VIEWS', { listId }, views),
              ),
          },
        ),

      async loadPreferred({ listId }, params) {
        const wanted = validateParameters(params, wish);
        await inMemoryDb.ensureListStateIsLoaded({ listId, withEntries: false });
        const view = await pick(listId, wanted);
        if (TYPES_WITH_ALL_ENTRIES.includes(view.type)) inMemoryDb.ensureListStateIsLoaded({ listId }).catch(() => {});
        inMemoryDb.update('LAST_USED_VIEW_UUID_PER_LIST', { listId }, view.uuid).catch(() => {});
        return view;
      },
    },
  };
};
