/*
 * Finds backgrounds in the locally held data and asks the server only for a single one that is
 * missing or known to have changed. Both commands wait for the initial load first, since the data
 * may be empty before it.
 */
import { apps } from '../../../shared/editions';
import type { Background } from '../../../shared/records';
import { validateParameters } from '../../../shared/utils/validateParameters';
import type { Commands, CommandTools } from '../../types';

export default ({ globals, tavrinFetch, inMemoryDb, optimisticState }: CommandTools): Commands => ({
  async getDefaultBackground({ dark = false } = {}) {
    await optimisticState.initialLoad;
    const backgrounds: Background[] = optimisticState.getData().backgrounds ?? [];
    const { darkDefault, lightDefault } = apps[globals.appType].interfaces.backgrounds;
    const wanted = dark ? darkDefault : lightDefault;
    // Falls back to the first background if none carries the wanted tag, and to undefined if there
    // are none at all.
    return backgrounds.find(({ resourceTags }) => resourceTags?.some(({ tag }) => tag === wanted)) ?? backgrounds[0];
  },
  async getBackground(params) {
    const { backgroundId, hasChanged } = validateParameters(params, {
      backgroundId: { type: 'number', customCheck: Number.isInteger },
      hasChanged: { type: 'boolean', default: false },
    });
    // A failed load is ignored here, because the server can still answer.
    await optimisticState.initialLoad.catch(() => {});
    // With `hasChanged` this is false without a lookup, so the stored copy is skipped and then
    // replaced by the fetched one.
    const stored = !hasChanged && optimisticState.getData().backgrounds?.find(({ id }) => id === backgroundId);
    if (stored) return stored;
    const background = await tavrinFetch.get<Background>(tavrinFetch.buildUrl('backgrounds/:backgroundId', { backgroundId }));
    // the page need not wait for the store, which reports its own errors
    inMemoryDb.update('BACKGROUND', { id: background.id }, background).catch(() => {});
    return background;
  },
});
