import type { Injector } from '../../framework/injectables';
import type { ListEntry } from '../../shared/records';
import { followCardRoutes } from './cardRoutes';
import type { CardScope } from './cardScope';
import { keepClockRunning, now$ } from './clock';
import { makeQueueFollower } from './queuedActions';

interface Drawing {
  redraw(card: CardScope): void;
  redrawFrame(card: CardScope): void;
  loadImage(card: CardScope): void;
}

/** What services know of a card's entry: looked up for each new entry, and again when the service tells of a change. */
type Known = 'notificationCount' | 'userTags' | 'reminders' | 'isSelected';

const isEmptyList = (value: unknown) => Array.isArray(value) && value.length === 0;

/** Follows what cards depend on: once for all cards, from the first to the last. */
export function makeCardFollower($injector: Injector, { redraw, redrawFrame, loadImage }: Drawing) {
  const CardLists = $injector.get('CardLists');
  const ListFilterService = $injector.get('ListFilterService');
  const NotificationService = $injector.get('NotificationService');
  const ReminderService = $injector.get('ReminderService');
  const TavrinStore = $injector.get('TavrinStore');
  const TavrinUserTagsService = $injector.get('TavrinUserTagsService');
  const TextfieldControlService = $injector.get('TextfieldControlService');
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const utils = $injector.get('utils');
  const queue = makeQueueFollower(TavrinStore, redraw);

  const lookUps: { [Name in Known]: (entry: ListEntry, listId: number) => CardScope[Name] } = {
    notificationCount: ({ id, listId }, ofCard) =>
      id ? NotificationService.getNewNotificationsCount({ isMuted: false, listId: listId ?? ofCard, listEntryId: id }) : 0,
    userTags: (entry) => TavrinUserTagsService.getTagsForListEntry(entry),
    reminders: ({ id }, listId) => (id ? ReminderService.getReminders({ entryIds: [id], listId }) : []),
    isSelected: ({ uuid, deprecated_at }, listId) =>
      Boolean(uuid) && selection.isListEntrySelected({ listId, listEntryUuid: uuid, isDeprecated: Boolean(deprecated_at) }),
  };

  function lookUp<Name extends Known>(card: CardScope, name: Name) {
    const [value, last]: unknown[] = [lookUps[name](card.listEntry$.getValue(), card.list$.getValue().id), card[name]];
    if (value === last || (isEmptyList(value) && isEmptyList(last))) return;
    card[name] = value as CardScope[Name];
    if (name === 'isSelected') redrawFrame(card);
    else redraw(card);
  }

  const cards = new Set<CardScope>();
  const forAll = (update: (card: CardScope) => void) => () => {
    for (const card of cards) update(card);
  };
  const again = (name: Known) => forAll((card) => lookUp(card, name));
  let ends: (() => void)[] = [];

  const follow = () => [
    CardLists.onChange(({ cardList, toCurrent }) => {
      for (const card of cards) {
        if (card.list$ !== cardList.list$) continue;
        if (!toCurrent) {
          loadImage(card);
          redraw(card);
          continue;
        }
        const shown = card.listEntry$.getValue();
        // a virtual occurrence shares the UUID of the entry that it repeats, and must not turn into that entry
        const entry = utils.isVirtualOccurrence(shown) ? shown : toCurrent(shown);
        if (entry !== shown) card.listEntry$.setValue(entry);
      }
    }),
    NotificationService.onChange(again('notificationCount')),
    TavrinUserTagsService.onTagsChanged(again('userTags')),
    TavrinUserTagsService.onTagAssignmentsChanged(again('userTags')),
    ReminderService.onChange(again('reminders')),
    selection.onChange(again('isSelected')),
    TavrinStore.onQueueChange(forAll(queue.update)),
    ListFilterService.highlightedFilterStrings$.onChange(forAll(redraw)),
    // outside lists the first card with markdown has it fetched
    TextfieldControlService.isMarkdownReady$.onChange(forAll(redraw)),
    keepClockRunning(),
    now$.onChange((now, last) => {
      // "Today" is another day now
      const isNewDay = last && !now.isSame(last, 'day');
      for (const card of cards) {
        if (isNewDay) redraw(card);
        else card.followTime?.(now);
      }
    }),
    followCardRoutes($injector, cards),
  ];

  return {
    add(card: CardScope) {
      if (cards.size === 0) ends = follow();
      cards.add(card);
      const lookUpAll = () => {
        for (const name of Object.keys(lookUps) as Known[]) lookUp(card, name);
      };
      lookUpAll();
      queue.update(card);
      loadImage(card);
      redraw(card);
      card.listEntry$.onChange((entry, last) => {
        if (entry.uuid !== last?.uuid) lookUpAll();
        queue.update(card);
        loadImage(card);
        redraw(card);
      });
    },
    remove(card: CardScope) {
      cards.delete(card);
      queue.end(card);
      if (cards.size > 0) return;
      for (const end of ends) end();
      ends = [];
    },
  };
}
