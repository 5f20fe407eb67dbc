/*
 * Keeps all cards on the page current through one shared group of subscriptions, which starts with
 * the first card added and ends when the last one is removed. A reported change goes to the cards
 * in the shared set: a value is looked up again and stored on the card if it differs, or the card
 * is handed to the queue follower, the image loader or its own clock hook. Adding a card looks up
 * everything once and draws it; after that, the listener on its entry repeats the work that the
 * change calls for. Every added card must be removed again, because the set holds on to it.
 */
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

/**
 * Data that other services have about a card's entry. It is read for each new entry, and again when the service reports a change.
 */
type Known = 'notificationCount' | 'userTags' | 'reminders' | 'isSelected';

const isEmptyList = (value: unknown) => Array.isArray(value) && value.length === 0;

/** Subscribes to everything that cards depend on, once for all cards, while there are any. */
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

  // The mapped type ties each look-up to the card property of the same name, so a name added to
  // `Known` does not compile until it has a look-up here.
  const lookUps: { [Name in Known]: (entry: ListEntry, listId: number) => CardScope[Name] } = {
    // The entry's own `listId` takes precedence over the card's list. An entry without an id
    // counts as 0, and the service is not asked.
    notificationCount: ({ id, listId }, ofCard) =>
      id ? NotificationService.getNewNotificationsCount({ isMuted: false, listId: listId ?? ofCard, listEntryId: id }) : 0,
    userTags: (entry) => TavrinUserTagsService.getTagsForListEntry(entry),
    reminders: ({ id }, listId) => (id ? ReminderService.getReminders({ entryIds: [id], listId }) : []),
    isSelected: ({ uuid, deprecated_at }, listId) =>
      Boolean(uuid) && selection.isListEntrySelected({ listId, listEntryUuid: uuid, isDeprecated: Boolean(deprecated_at) }),
  };

  function lookUp<Name extends Known>(card: CardScope, name: Name) {
    // Values are compared by identity, so a new array with equal content still causes a redraw.
    // Two empty arrays are the exception: `reminders` makes a new one on each look-up for an entry
    // without an id.
    const [value, last]: unknown[] = [lookUps[name](card.listEntry$.getValue(), card.list$.getValue().id), card[name]];
    if (value === last || (isEmptyList(value) && isEmptyList(last))) return;
    card[name] = value as CardScope[Name];
    // The selection affects only the frame, so the content need not be drawn again.
    if (name === 'isSelected') redrawFrame(card);
    else redraw(card);
  }

  const cards = new Set<CardScope>();
  // Returns a listener that ignores what the service reports and updates the cards that are in the
  // set at that moment.
  const forAll = (update: (card: CardScope) => void) => () => {
    for (const card of cards) update(card);
  };
  const again = (name: Known) => forAll((card) => lookUp(card, name));
  let ends: (() => void)[] = [];

  const follow = () => [
    CardLists.onChange(({ cardList, toCurrent }) => {
      for (const card of cards) {
        // Cards belong to a changed list if they share its observable object; equal ids are not
        // compared.
        if (card.list$ !== cardList.list$) continue;
        // Without `toCurrent` there is no replacement for the entry, so the card keeps it and only
        // its image and drawing are refreshed.
        if (!toCurrent) {
          loadImage(card);
          redraw(card);
          continue;
        }
        const shown = card.listEntry$.getValue();
        // virtual occurrences share the UUID of the entry that they repeat, but must not be replaced by it
        const entry = utils.isVirtualOccurrence(shown) ? shown : toCurrent(shown);
        // Setting the value runs the listener from `add`, which redraws the card. An identical
        // object is skipped to avoid that work.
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
    // outside the list page, the first card with Markdown triggers loading the Markdown renderer
    TextfieldControlService.isMarkdownReady$.onChange(forAll(redraw)),
    keepClockRunning(),
    now$.onChange((now, last) => {
      // the relative dates ("Today") have changed
      const isNewDay = last && !now.isSame(last, 'day');
      // From 23:59 to 00:00 each card is redrawn in full; from 10:00 to 10:01 only cards with a
      // `followTime` are told.
      for (const card of cards) {
        if (isNewDay) redraw(card);
        else card.followTime?.(now);
      }
    }),
    followCardRoutes($injector, cards),
  ];

  return {
    add(card: CardScope) {
      // The size must be tested before the card joins the set, otherwise the first card would not
      // start the subscriptions.
      if (cards.size === 0) ends = follow();
      cards.add(card);
      const lookUpAll = () => {
        for (const name of Object.keys(lookUps) as Known[]) lookUp(card, name);
      };
      lookUpAll();
      queue.update(card);
      loadImage(card);
      // Needed even after the look-ups, since they redraw only if a value differs from the one on
      // the card.
      redraw(card);
      card.listEntry$.onChange((entry, last) => {
        // an entry that was created offline gets its id from the server
        if (entry.uuid !== last?.uuid || entry.id !== last.id) lookUpAll();
        queue.update(card);
        loadImage(card);
        redraw(card);
      });
    },
    remove(card: CardScope) {
      cards.delete(card);
      // Cancels a pending timer, which would otherwise draw the card after its removal.
      queue.end(card);
      if (cards.size > 0) return;
      for (const end of ends) end();
      ends = [];
    },
  };
}
