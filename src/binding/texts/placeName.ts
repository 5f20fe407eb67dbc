import type { Injector } from '../../framework/injectables';
import type { TextPlace } from '../../shared/utils/texts/textPlace';

/** Returns what the user calls the place of a text or a change: the title of its entry, or the name of its view or list. Never rejects. */
export async function findPlaceName($injector: Injector, { listId, uuid }: Partial<TextPlace>): Promise<string> {
  if (!listId) return '';
  const TavrinStore = $injector.get('TavrinStore');
  const load = <Loaded>(model: { load(): PromiseLike<Loaded> }) => Promise.resolve(model.load()).catch(() => undefined);
  const entry = uuid ? await load(TavrinStore.entry({ listId, uuid })) : undefined;
  if (entry?.displayString) return entry.displayString;
  const view = uuid ? (await load(TavrinStore.listViews({ listId })))?.find((candidate) => candidate.uuid === uuid) : undefined;
  if (view) return view.name;
  const list = await load(TavrinStore.list({ id: listId }));
  return list ? $injector.get('SharedAppLogic').getListName(list) : '';
}
