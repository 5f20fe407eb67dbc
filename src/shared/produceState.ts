import { Immer } from 'immer';

export { isDraft } from 'immer';

// never frozen: the page marks records that it draws, and they are the same records
const immer = new Immer({ autoFreeze: false });

/** Copy-on-write: runs the recipe on a draft and returns a copy with the changes, or the value itself when there are none. */
export const produceState = immer.produce;
