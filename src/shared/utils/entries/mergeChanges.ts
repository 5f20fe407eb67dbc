import { intersection, isEqual, isPlainObject, mapValues, omit, sortBy, union } from 'lodash-es';

type Values = Readonly<Record<string, unknown>>;
type Merge = (former: unknown, mine: unknown, theirs: unknown) => unknown;

const isRecord = (value: unknown): value is Values => isPlainObject(value);
const keyOf = (item: unknown) => (isRecord(item) ? (item.uuid ?? item.id ?? item.key ?? item.text ?? JSON.stringify(item)) : item);
const byKey = (items: readonly unknown[]) => new Map(items.map((item) => [keyOf(item), item]));

/**
 * Merges two independent changes of a value. In arrays and objects, everything that either user has added, removed, moved or edited is kept.
 * If both have changed the same value or the order, `mine` wins.
 */
export function mergeChanges(former: unknown, mine: unknown, theirs: unknown): unknown {
  if (isEqual(former, theirs)) return mine;
  if (isEqual(former, mine)) return theirs;
  if (Array.isArray(mine) && Array.isArray(theirs)) return mergeLists(Array.isArray(former) ? former : [], mine, theirs);
  if (isRecord(mine) && isRecord(theirs)) return mergeRecords(isRecord(former) ? former : {}, mine, theirs, () => mergeChanges);
  return mine;
}

function mergeRecords(former: Values, mine: Values, theirs: Values, getMerge: (key: string) => Merge): Values {
  const merged = union(Object.keys(mine), Object.keys(theirs)).map((key) => [key, getMerge(key)(former[key], mine[key], theirs[key])]);
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined));
}

function mergeLists(
  former: readonly unknown[],
  mine: readonly unknown[],
  theirs: readonly unknown[],
  merge: Merge = mergeChanges,
): unknown[] {
  const [before, own, others] = [byKey(former), byKey(mine), byKey(theirs)];
  const kept = mine.flatMap((item) => {
    const key = keyOf(item);
    if (others.has(key)) return [merge(before.get(key), item, others.get(key))];
    // the other user has removed an item that I have not changed
    return before.has(key) && isEqual(before.get(key), item) ? [] : [item];
  });
  const merged = [...kept, ...theirs.filter((item) => !before.has(keyOf(item)) && !own.has(keyOf(item)))];
  const isMoved = (items: ReadonlyMap<unknown, unknown>) =>
    !isEqual(intersection([...before.keys()], [...items.keys()]), intersection([...items.keys()], [...before.keys()]));
  if (isMoved(own) || !isMoved(others)) return merged;
  const places = new Map([...others.keys()].map((key, place) => [key, place]));
  return sortBy(merged, (item) => places.get(keyOf(item)) ?? Number.POSITIVE_INFINITY);
}

/**
 * Returns the values of a request. If the sender includes former values, these fields are merged with the stored ones instead of
 * replacing them.
 */
export const keepChangesOfOthers = <Given extends object>(stored: object, given: Given, formerValues: Values): Given =>
  mapValues(given, (value, key) =>
    Object.hasOwn(formerValues, key) ? mergeChanges(formerValues[key], value, (stored as Values)[key] ?? null) : value,
  ) as Given;

/** For values that must not be merged. A mixture of two positions, for example, would be one that nobody has chosen. */
const choose: Merge = (former, mine, theirs) => (isEqual(former, mine) ? theirs : mine);

const mergeMembers: Merge = (former, mine, theirs) =>
  isRecord(mine) && isRecord(theirs)
    ? mergeRecords(isRecord(former) ? former : {}, mine, theirs, () => choose)
    : mergeChanges(former, mine, theirs);

/** Merges the changes of a dashboard widget. Its filter is not merged, because nobody has chosen a mixture of two filters. */
export const mergeWidget: Merge = (former, mine, theirs) =>
  isRecord(former) && isRecord(mine) && isRecord(theirs)
    ? mergeRecords(former, mine, theirs, (key) => (key === 'settings' ? mergeMembers : choose))
    : choose(former, mine, theirs);

/** Widgets move up automatically when one above them is removed. This must not restore widgets that others have removed. */
const mergeWidgets: Merge = (former, mine, theirs) => {
  if (!Array.isArray(former) || !Array.isArray(mine) || !Array.isArray(theirs)) return mergeChanges(former, mine, theirs);
  const [before, others] = [byKey(former), byKey(theirs)];
  const contentOf = (widget: unknown) => omit(widget as Values, 'columns', 'offsetColumns', 'height', 'offsetTop');
  const isRemoved = (widget: unknown) => {
    const key = keyOf(widget);
    return before.has(key) && !others.has(key) && isEqual(contentOf(widget), contentOf(before.get(key)));
  };
  return mergeLists(
    former,
    mine.filter((widget) => !isRemoved(widget)),
    theirs,
    mergeWidget,
  );
};

/**
 * Like `mergeLists`, but keeps the order: mine if I have moved an item, or else theirs. Items that the other user has added stay
 * after the same predecessor.
 */
function mergeInOrder(former: readonly unknown[], mine: readonly unknown[], theirs: readonly unknown[], merge: Merge): unknown[] {
  const merged = byKey(mergeLists(former, mine, theirs, merge));
  const [before, own, others] = [former, mine, theirs].map((items) => items.map(keyOf));
  const hasMoved = !isEqual(intersection(own, before), intersection(before, own));
  const [leading, following] = hasMoved ? [own, others] : [others, own];
  const order = [...leading];
  for (const [index, key] of following.entries()) {
    if (!order.includes(key)) order.splice(order.indexOf(following[index - 1]) + 1, 0, key);
  }
  return order.filter((key) => merged.has(key)).map((key) => merged.get(key));
}

interface Page {
  key: string;
  controls: readonly unknown[];
}
const controlsOf = (pages: readonly unknown[]) => pages.flatMap((page) => (page as Partial<Page>).controls ?? []);

/** Merges each value of a record separately, and the items of these lists. */
export const mergeWithItems =
  (itemsKeys: readonly string[], mergeItem: Merge = choose): Merge =>
  (former, mine, theirs) =>
    isRecord(mine) && isRecord(theirs)
      ? mergeRecords(isRecord(former) ? former : {}, mine, theirs, (key) =>
          itemsKeys.includes(key) ? (...lists) => mergeInOrder(...(lists.map((list) => list ?? []) as [[], [], []]), mergeItem) : choose,
        )
      : choose(former, mine, theirs);

/** Merges a page or question of a form. Each title, text, rule and option is merged separately. */
export const mergeFormPart = mergeWithItems(['controls', 'conditionalLogic', 'options']);

/** Merges the pages of a form with their questions. One user may move a question to another page while another one edits it. */
const mergePages: Merge = (former, mine, theirs) => {
  if (!Array.isArray(former) || !Array.isArray(mine) || !Array.isArray(theirs)) return mergeChanges(former, mine, theirs);
  const own = byKey(controlsOf(mine));
  // a control that is only represented by its key is the same as mine: see `reduceSettings`
  const before = controlsOf(former).map((control) => (isRecord(control) ? control : own.get(control)));
  const controls = byKey(mergeLists(before, controlsOf(mine), controlsOf(theirs), mergeFormPart));
  const toPlaces = (pages: readonly unknown[]) => pages.map((page) => ({ ...(page as Page), controls: controlsOf([page]).map(keyOf) }));
  const pages = mergeInOrder(toPlaces(former), toPlaces(mine), toPlaces(theirs), mergeFormPart) as Page[];

  const take = (key: unknown) => {
    const control = controls.get(key);
    controls.delete(key);
    return control ? [control] : [];
  };
  const filled = pages.map((page) => ({ ...page, controls: page.controls.flatMap(take) as unknown[] }));
  // this control was edited here and removed there, so it is kept on its page
  for (const page of mine) filled.find(({ key }) => key === page.key)?.controls.push(...controlsOf([page]).map(keyOf).flatMap(take));
  return filled;
};

/** Replaces controls that are equal in both versions with their key. */
const reducePages = (pages: unknown, others: unknown): unknown => {
  if (!Array.isArray(pages) || !Array.isArray(others)) return pages;
  const other = byKey(controlsOf(others));
  const reduce = (control: unknown) => (isEqual(control, other.get(keyOf(control))) ? keyOf(control) : control);
  return pages.map((page) => ({ ...page, controls: controlsOf([page]).map(reduce) }));
};

/** Settings that contain several items, which different users may change at the same time. */
const merges = new Map<string, Merge>([
  ['widgets', mergeWidgets],
  ['nodePositions', mergeMembers],
  ['branchColors', mergeMembers],
  ['pages', mergePages],
  ['successPage', mergeMembers],
  ['confirmationEmailTemplate', mergeMembers],
]);

/**
 * Like `mergeChanges`, but all other settings are single values, because nobody has chosen a mixture of two filters or sort orders.
 * `mergeViewSettings` also merges the texts in them.
 */
export const mergeSettings = <Settings extends object>(former: unknown, mine: Settings, theirs: Settings): Settings =>
  isRecord(former) ? (mergeRecords(former, mine as Values, theirs as Values, (key) => merges.get(key) ?? choose) as Settings) : mine;

/** Whether others have since changed the settings that an undo would revert. Settings that are merged item by item do not count. */
export const areSettingsOvertaken = (written: Values, undone: Values, present: Values): boolean =>
  union(Object.keys(written), Object.keys(undone)).some(
    (key) => !merges.has(key) && !isEqual(undone[key], written[key]) && !isEqual(present[key], written[key]),
  );

/**
 * Reduces both versions to the parts that `mergeSettings` needs. Equal parts are left out, so the server keeps its own. Otherwise a
 * mind map with a thousand nodes would not fit into a header.
 */
export function reduceSettings(former: Values, mine: Values): { former: Values; mine: Values } {
  const reduce = (values: Values, others: Values): Values =>
    Object.fromEntries(
      Object.entries(values).flatMap(([key, value]) => {
        const other = others[key];
        // a changed text can only be merged with its type
        if (isEqual(value, other) && !(key === 'textType' && values.text !== others.text)) return [];
        return [[key, merges.get(key) === mergeMembers && isRecord(value) && isRecord(other) ? reduce(value, other) : value]];
      }),
    );
  const reduced = reduce(former, mine);
  return {
    former: 'pages' in reduced ? { ...reduced, pages: reducePages(former.pages, mine.pages) } : reduced,
    mine: reduce(mine, former),
  };
}
