import { last, noop, union, unionBy } from 'lodash-es';
import type { Injector } from '../../framework/injectables';
import type { ElementCategoryName, ListEntry, Uuid } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getEntryValue, toEntryValues } from '../../shared/utils/entries/entryValue';
import { foldText } from '../../shared/utils/foldText';
import { wait } from '../../shared/utils/wait';
import type { CellTarget } from '../contracts';
import { namedParts } from './clipboardValues';
import { isForOneName, makeNameSearch, type Named, nameOf } from './nameSearch';

type Place = Pick<CellTarget, 'listEntry' | 'listElement'>;

/** A text behind the stored names: it is being looked up, or nobody was found. */
interface Text {
  text: string;
  isPending?: boolean;
}

/** The texts that cells keep until they are saved, also after a reload. */
interface KeptTexts {
  get(place: Place): string | undefined;
  set(place: Place, text: string): void;
  /** Returns the UUIDs of the entries that have such a text in the field. */
  findEntries(listElement: { uuid: Uuid }): Uuid[];
}

/** The time in milliseconds without a key after which the typed name is looked up. */
const typingPause = 150;

/** Saves the names that are typed into cells. They are looked up in the background, so that no key has to wait. */
export function makeTypedNames($injector: Injector, kept: KeptTexts) {
  const TavrinStore = $injector.get('TavrinStore');
  const findNames = makeNameSearch($injector);

  const categoryNameOf = ({ listElement }: Pick<Place, 'listElement'>): ElementCategoryName =>
    getElementCategoryName(listElement, TavrinStore.getEcMap());
  const getPart = (place: Pick<Place, 'listElement'>) => namedParts[categoryNameOf(place) as keyof typeof namedParts];
  const isForOne = (place: Pick<Place, 'listElement'>) => isForOneName(place.listElement, getPart(place));

  /** Cells with texts of this page, by entry and field. Those of an earlier page are only in `kept`. */
  const texts = new Map<string, readonly Text[]>();
  const keyOf = ({ listEntry, listElement }: Place) => `${listEntry.uuid}/${listElement.uuid}`;
  function getTexts(place: Place): readonly Text[] {
    const text = kept.get(place);
    if (!text) return [];
    return texts.get(keyOf(place)) ?? (isForOne(place) ? [text] : text.split(',')).map((name) => ({ text: name.trim() }));
  }
  function setTexts(place: Place, next: readonly Text[]) {
    if (next.length > 0) texts.set(keyOf(place), next);
    else texts.delete(keyOf(place));
    kept.set(place, next.map(({ text }) => text).join(', '));
  }

  /** Names that are being looked up will be added, whatever is typed next. In a field for one, the next one replaces them. */
  const getPending = (place: Place) => (isForOne(place) ? [] : getTexts(place).filter(({ isPending }) => isPending));

  /** The entry as it is now, since others may have added names. */
  const loadPresent = async ({ list, listEntry }: CellTarget): Promise<ListEntry> =>
    TavrinStore.entry({ listId: list.id, uuid: listEntry.uuid })
      .load({ loadFromCache: true })
      .then(TavrinStore.withOwnChanges, () => listEntry);

  async function add(target: CellTarget, found: readonly Named[]) {
    const { list, listElement, listEntry } = target;
    const part = getPart(target);
    const present = await loadPresent(target);
    const keys = found.map((named) => (part === 'references' ? named.uuid : (named as { id: number }).id));
    const former: (number | Uuid)[] = getEntryValue(present, listElement, part) ?? [];
    const next = isForOne(target) ? keys.slice(-1) : union(former, keys);
    if (next.join() === former.join()) return;
    const values = toEntryValues(listElement, { [part]: next });
    // only changes of several names can be merged
    const formerValues = isForOne(target) ? undefined : toEntryValues(listElement, { [part]: former });
    // The store reports a refused change.
    if (!target.save) {
      const update = TavrinStore.entry({ listId: list.id, uuid: listEntry.uuid }).update(values);
      return void TavrinStore.dispatch(update, { formerValues }).then(undefined, noop);
    }
    const sortPart = `${part as 'persons' | 'references'}_sort` as const;
    const records = isForOne(target) ? [last(found)] : unionBy(getEntryValue(present, listElement, sortPart) ?? [], found as [], 'uuid');
    const shown = part === 'categories' ? {} : toEntryValues(listElement, { [sortPart]: records });
    void target.save({ ...values, ...shown }, formerValues).then(undefined, noop);
  }
  /** One after the other, so that each starts from the names that the one before it has added. */
  let adding: Promise<unknown> = Promise.resolve();
  function addInTurn(target: CellTarget, found: readonly Named[]) {
    const added = adding.then(() => add(target, found));
    adding = added.catch(noop);
    return added;
  }

  async function lookUp(target: CellTarget, typed: Text) {
    const { found, missing } = await findNames(target, typed.text, isForOne(target));
    // in a field for one name, another one may have been typed since
    if (!getTexts(target).includes(typed)) return;
    if (found.length > 0) await addInTurn(target, found);
    setTexts(
      target,
      getTexts(target).flatMap((text) => (text === typed ? missing.map((name) => ({ text: name })) : text)),
    );
  }

  let latestCompletion = 0;

  return {
    isNamed: (place: Pick<Place, 'listElement'>) => getPart(place) !== undefined,

    isPending: (place: Place) => getTexts(place).length > 0 && getTexts(place).every(({ isPending }) => isPending),

    write(target: CellTarget, text: string) {
      const typed = { text: text.trim(), isPending: true };
      if (!typed.text) return;
      // several cells were pasted: people would be assigned to the wrong entry
      const names = typed.text.split(/\s*[\n\t]\s*/);
      if (names.length > 1) return setTexts(target, [...getPending(target), ...names.map((name) => ({ text: name }))]);
      // it replaces a name that was not found
      setTexts(target, [...getPending(target), typed]);
      void lookUp(target, typed);
    },

    add: (target: CellTarget, named: Named) => addInTurn(target, [named]),

    keep: (place: Place, text: string) => setTexts(place, [...getPending(place), ...(text.trim() ? [{ text: text.trim() }] : [])]),

    forgetMissing: (place: Place) =>
      setTexts(
        place,
        getTexts(place).filter(({ isPending }) => isPending),
      ),

    getMissing: (place: Place) => getTexts(place).find(({ isPending }) => !isPending)?.text,

    async complete(place: Place, text: string): Promise<string | undefined> {
      const completion = ++latestCompletion;
      if (!text.trim()) return undefined;
      if (categoryNameOf(place) !== 'Categories') await wait(typingPause);
      if (completion !== latestCompletion) return undefined;
      const { found, missing } = await findNames(place, text.trim(), isForOne(place));
      return completion === latestCompletion && missing.length === 0 ? found.map(nameOf).join(', ') : undefined;
    },

    async resolve(target: CellTarget, text: string, chosen: Named) {
      const isSame = (other: Text) => !other.isPending && foldText(other.text) === foldText(text.trim());
      const { list, listElement } = target;
      const drop = (place: Place) =>
        setTexts(
          place,
          getTexts(place).filter((other) => !isSame(other)),
        );
      drop(target);
      for (const uuid of kept.findEntries(listElement)) {
        const place = { listElement, listEntry: { uuid, listId: list.id } as ListEntry };
        if (!getTexts(place).some(isSame) || uuid === chosen.uuid) continue;
        // if the entry cannot be loaded, it keeps the text
        const listEntry = await TavrinStore.entry({ listId: list.id, uuid })
          .load()
          .catch(() => undefined);
        if (!listEntry) continue;
        await addInTurn({ list, listElement, listEntry }, [chosen]);
        drop(place);
      }
    },
  };
}
