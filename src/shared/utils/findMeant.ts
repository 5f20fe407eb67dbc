import { foldText } from './foldText';

/** Whether the text is there at the start of a word. */
function beginsWord(name: string, text: string) {
  for (let index = name.indexOf(text); index >= 0; index = name.indexOf(text, index + 1)) {
    if (!/[\p{L}\p{N}]/u.test(name[index - 1] ?? '')) return true;
  }
  return false;
}

/** `isNew` if there is no item of this name. Otherwise several may be meant, and none is taken. */
export interface Meant<Item> {
  taken?: Item;
  isNew: boolean;
}

/**
 * Returns what Enter takes in a search: the item of this name, or else the only one whose name begins with the text, or else the only one with
 * such a word in its name. `isNew` if there is none: "Otto" is not "Lotto".
 */
export function findMeant<Item>(items: readonly Item[], text: string, getName: (item: Item) => string): Meant<Item> {
  const typed = text.trim();
  const folded = foldText(typed);
  const tests: ((name: string) => boolean)[] = [
    (name) => name.trim() === typed,
    (name) => name.trim().toLowerCase() === typed.toLowerCase(),
    (name) => foldText(name).trim() === folded,
    (name) => foldText(name).trimStart().startsWith(folded),
    (name) => beginsWord(foldText(name), folded),
  ];
  for (const test of tests) {
    const found = items.filter((item) => test(getName(item)));
    if (found.length > 0) return { taken: found.length === 1 ? found[0] : undefined, isNew: false };
  }
  return { isNew: true };
}

/** The same for people, who are also found by their mail address. */
export function findMeantPerson<Person extends { displayname: string; email?: string }>(
  people: readonly Person[],
  text: string,
): Meant<Person> {
  const byName = findMeant(people, text, ({ displayname }) => displayname);
  return byName.isNew ? findMeant(people, text, ({ email = '' }) => email) : byName;
}
