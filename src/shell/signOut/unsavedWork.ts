import { uniq } from 'lodash-es';
import { readLostTexts } from '../../binding/texts/lostTexts';
import { readTyped } from '../../binding/texts/offerDrafts';
import { findPlaceName } from '../../binding/texts/placeName';
import { labelled } from '../../binding/utils/labelled';
import type { Injector } from '../../framework/injectables';
import { shorten } from '../../shared/utils/text';
import type { QueuedAction } from '../contracts';
import { changesOfUser } from '../sdkDialogs/changesOfUser';

/** Maximum number of characters of each name and text. */
const longest = 60;

/** Returns the name of what an action changes. */
export async function findNameOfChange($injector: Injector, { identifiers, payload }: QueuedAction): Promise<string> {
  const { name } = (payload ?? {}) as { name?: unknown };
  if (typeof name === 'string') return name;
  return findPlaceName($injector, identifiers as Parameters<typeof findPlaceName>[1]);
}

/** Describes what the user loses by signing out: unsent changes, half-typed texts, and texts that could not be saved and were not copied. */
export async function describeUnsavedWork($injector: Injector): Promise<string[]> {
  const { instant } = $injector.get('$translate');
  const TextDrafts = $injector.get('TextDrafts');
  const describe = (name: string, text: string) =>
    name ? labelled(shorten(name, longest), shorten(text, longest)) : shorten(text, longest);
  const drafts = TextDrafts.getKeys().flatMap((key) =>
    TextDrafts.getOfAllTabs(key)
      .map(readTyped)
      .flatMap((text) => (text.trim() ? { text, place: typeof key === 'string' ? {} : key } : [])),
  );
  return uniq([
    ...(await Promise.all(drafts.map(async ({ text, place }) => describe(await findPlaceName($injector, place), text)))),
    ...readLostTexts($injector).map(({ name, text }) => describe(name, text)),
    ...(await Promise.all(
      changesOfUser($injector.get('TavrinStore').getQueue()).map(async (change) =>
        describe(await findNameOfChange($injector, change), instant(`STORE.ACTIONS.${change.action}`)),
      ),
    )),
  ]);
}
