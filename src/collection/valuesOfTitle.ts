/*
 * Turns the text typed as an entry's title into the partial record to store. Each "#" word is
 * compared with the options of the list's category fields; a match is added to that field's values
 * and cut out of the title. What is left becomes the value of the primary field. Category values
 * start from those of the edited entry, and only fields whose values change are put in the result.
 */
import { isEqual } from 'lodash-es';
import type { ElementCategory, ListElement, ListEntry, PredefinedCategory, ValuesByKey } from '../shared/records';
import { getElementCategoryName } from '../shared/utils/elementCategoryName';
import { entryValueKey } from '../shared/utils/entries/entryValue';

interface Options {
  text: string;
  elements: readonly ListElement[];
  /** The entry whose title is edited, if it exists already. */
  entry?: ListEntry | null;
  elementcategories: Readonly<Record<number, ElementCategory>>;
  now: string;
}

/**
 * Lets a tag, which cannot contain blanks, match an option that does: "In Progress" becomes
 * "inprogress" and is found by "#InProgress".
 */
const withoutBlanks = (name: string) => name.replace(/\s/g, '').toLowerCase();

/** Removes the tag if it is a separate word, so that "#urgent" does not match "#urgentx". */
function withoutTag(title: string, tag: string): string {
  for (let at = title.indexOf(tag); at !== -1; at = title.indexOf(tag, at + 1)) {
    const end = at + tag.length;
    const isWord = (at === 0 || /\s/.test(title[at - 1])) && (end === title.length || /\s/.test(title[end]));
    if (isWord) return (title.slice(0, at) + title.slice(end)).trim();
  }
  return title;
}

/** Returns the values for a typed title: its text, and the categories that it mentions with "#". */
export function getValuesOfTitle({ text, elements, entry, elementcategories, now }: Options): Partial<ListEntry> {
  const values: ValuesByKey & Pick<Partial<ListEntry>, 'created_at' | 'updated_at'> = {};
  let title = text.trim();

  const fields = elements.filter((element) => getElementCategoryName(element, elementcategories) === 'Categories');
  for (const tag of title.match(/#\S+/g) ?? []) {
    for (const { uuid, elementData } of fields) {
      const options: PredefinedCategory[] = elementData?.predefinedCategories ?? [];
      const category = options.find(({ name, deprecated_at }) => !deprecated_at && withoutBlanks(name) === tag.slice(1).toLowerCase());
      if (!category) continue;

      const key = entryValueKey({ uuid }, 'categories');
      // Values set by an earlier tag of the same title come first, so a second tag adds to them
      // instead of starting again from the stored entry.
      const chosen: number[] = values[key] ?? (entry as ValuesByKey | null | undefined)?.[key] ?? [];
      // With 3 chosen and option 5 tagged, a multiple field gets [3, 5] and a single one [5]. The
      // Set keeps a repeated tag from adding its id twice.
      const changed = elementData.multiple ? [...new Set([...chosen, category.id])] : [category.id];
      if (!isEqual(changed, chosen)) values[key] = changed;
      title = withoutTag(title, tag);
    }
  }
  const primary = elements.find(({ isPrimary }) => isPrimary);
  if (primary) values[entryValueKey(primary, 'text')] = title;

  values.updated_at = now;
  if (!entry) values.created_at = now;
  return values as Partial<ListEntry>;
}
