import { Immer } from 'immer';

export { isDraft } from 'immer';

// do not freeze the result, because the page adds marks to the records that it renders
const immer = new Immer({ autoFreeze: false });

/** Runs the recipe on a draft of the value. Returns a copy with the changes, or the same value if there are none. */
export const produceState = immer.produce;
