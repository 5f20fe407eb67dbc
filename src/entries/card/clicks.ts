import { isReleaseOfGesture } from '../../binding/directives/press';
import { ignoreCancel } from '../../binding/ignoreCancel';
import type { Injector } from '../../framework/injectables';
import type { ListEntry } from '../../shared/records';
import type { CardScope } from './cardScope';

/** These handle their own clicks. */
const controls = '.tavrin-badge-checkbox, .tavrin-badge-hover-buttons, .tavrin-user-tags-control';

/** What a click on a card does: it opens the entry or changes the selection. Made once for all cards. */
export function makeCardClicks($injector: Injector, openImage: (card: CardScope) => void) {
  const $parse = $injector.get('$parse');

  /** Tells the host. The answer is whether the card opens the entry itself. */
  function tellHost({ $parent, attributes }: CardScope, args: { openAsModal: boolean; listEntry: ListEntry }) {
    const { noActionOnOpen, onOpen } = attributes;
    const opensItself = noActionOnOpen === undefined || ![true, 'true', ''].includes($parse(noActionOnOpen || 'true')($parent));
    $parse(onOpen)($parent, { args });
    return opensItself;
  }

  function open(card: CardScope, listEntry: ListEntry) {
    const { shortId, uuid } = listEntry;
    if (!tellHost(card, { openAsModal: false, listEntry })) return;
    // at once, not when it has opened: the next key is meant for it
    $injector.get('CollectionServiceSelectedEntries').replaceSelection({
      listId: card.list$.getValue().id,
      selectedUuids: [uuid],
      deprecatedEntries: Boolean(listEntry.deprecated_at),
    });
    $injector.get('TavrinUrlService').goToEntryState({
      listShortId: card.list$.getValue().shortId,
      entryAllId: shortId || uuid,
      relativeToCurrentState: true,
    });
  }

  function openModal(card: CardScope) {
    const listEntry = card.listEntry$.getValue();
    if (!tellHost(card, { openAsModal: true, listEntry })) return;
    ignoreCancel($injector.get('EntryService').openEntryModal({ list: card.list$.getValue(), listEntry, reloadListEntry: true }));
  }

  /** What a repetition promises becomes an entry when somebody wants to open it. */
  async function createOccurrence(card: CardScope, { occurrence }: ListEntry) {
    try {
      await $injector.get('TavrinConfirmService').confirm({
        title: $injector.get('$translate').instant('RECURRENCE.VIRTUAL_OCCURRENCES.CREATE_ENTRY'),
        text: $injector.get('$translate').instant('RECURRENCE.VIRTUAL_OCCURRENCES.CREATE_ENTRY_INFO'),
        okButtonText: $injector.get('$translate').instant('BUTTONS.CREATE'),
        okButtonClass: 'tavrin-button-primary',
        cancelButtonText: $injector.get('$translate').instant('BUTTONS.CANCEL'),
      });
      const { ruleId, sequence } = occurrence!;
      const path = `lists/${card.list$.getValue().id}/recurrence/rules/${ruleId}/occurrences`;
      open(card, (await $injector.get('TavrinRest').post(path, { sequence })) as ListEntry);
    } catch {
      // cancelled, or told by the client's own error handling: the card stays as it is
    }
  }

  return function onClick(card: CardScope, event: MouseEvent) {
    if (event.defaultPrevented) return undefined;
    // the card is a link for the browser's own menu; it goes there itself
    event.preventDefault();
    if (isReleaseOfGesture(event, $injector.get('TavrinGlobalEventService')) || card.badgeIsInEditMode$?.getValue()) return undefined;

    const selection = $injector.get('CollectionServiceSelectedEntries');
    const listEntry = card.listEntry$.getValue();
    const listId = card.list$.getValue().id;
    const ofEntry = { listId, listEntryUuid: listEntry.uuid, isDeprecated: Boolean(listEntry.deprecated_at) };
    if (selection.isEntrySelectionModeActive({ listId })) return selection.toggleListEntrySelected(ofEntry);
    if ((listEntry as { ACCESS_DENIED?: true }).ACCESS_DENIED) return undefined;
    if ($injector.get('utils').isVirtualOccurrence(listEntry)) return createOccurrence(card, listEntry);

    const target = event.target as Element;
    if (target.closest(controls) || !target.isConnected) return undefined;
    if (target.closest('.tavrin-badge-image')) return openImage(card);
    if (event.altKey) {
      return selection.setSelectionOfListEntryByUuid({ ...ofEntry, isSelected: !selection.isListEntrySelected(ofEntry) });
    }
    return card.openAsModal ? openModal(card) : open(card, listEntry);
  };
}
