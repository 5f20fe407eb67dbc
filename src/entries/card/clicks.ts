import { isReleaseOfGesture } from '../../binding/directives/press';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { focusWithoutScrolling, getFocused, isTextField } from '../../binding/utils/focus';
import type { Injector } from '../../framework/injectables';
import type { ListEntry } from '../../shared/records';
import type { CardScope } from './cardScope';

/** Elements that handle their own clicks. */
const controls = '.tavrin-badge-checkbox, .tavrin-badge-hover-buttons, .tavrin-user-tags-control';

/** Handles clicks on cards, which open the entry or change the selection. Created once for all cards. */
export function makeCardClicks($injector: Injector, openImage: (card: CardScope) => void) {
  const $parse = $injector.get('$parse');

  /** Notifies the host. Returns whether the card has to open the entry itself. */
  function notifyHost({ $parent, attributes }: CardScope, args: { openAsModal: boolean; listEntry: ListEntry }) {
    const { noActionOnOpen, onOpen } = attributes;
    const opensItself = noActionOnOpen === undefined || ![true, 'true', ''].includes($parse(noActionOnOpen || 'true')($parent));
    $parse(onOpen)($parent, { args });
    return opensItself;
  }

  function open(card: CardScope, listEntry: ListEntry) {
    const { shortId, uuid } = listEntry;
    if (!notifyHost(card, { openAsModal: false, listEntry })) return;
    // Select the entry right away instead of after opening: the next key press is meant for it. A press on a card, which may be the beginning
    // of a drag, has left the focus in the text that was being edited.
    if (isTextField(getFocused())) focusWithoutScrolling(card.element[0]);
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
    if (!notifyHost(card, { openAsModal: true, listEntry })) return;
    void ignoreCancel($injector.get('EntryService').openEntryModal({ list: card.list$.getValue(), listEntry, reloadListEntry: true }));
  }

  /** Creates the entry of a virtual occurrence when the user opens it. */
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
      // cancelled, or already reported by the client's error handling: the card stays as it is
    }
  }

  return function onClick(card: CardScope, event: MouseEvent) {
    if (event.defaultPrevented) return undefined;
    // the card is a link only for the browser's context menu; clicks are handled here
    event.preventDefault();
    if (isReleaseOfGesture(event, $injector.get('TavrinGlobalEventService')) || card.badgeIsInEditMode$?.getValue()) return undefined;

    const selection = $injector.get('CollectionServiceSelectedEntries');
    const listEntry = card.listEntry$.getValue();
    const listId = card.list$.getValue().id;
    const ofEntry = { listId, listEntryUuid: listEntry.uuid, isDeprecated: Boolean(listEntry.deprecated_at) };
    if (selection.isEntrySelectionModeActive({ listId })) return selection.toggleListEntrySelected(ofEntry);
    if ((listEntry as { ACCESS_DENIED?: true }).ACCESS_DENIED) return undefined;
    // readers cannot create its entry, and get the one that is repeated
    if ($injector.get('utils').isVirtualOccurrence(listEntry) && card.mayEdit$.getValue()) return createOccurrence(card, listEntry);

    const target = event.target as Element;
    if (target.closest(controls) || !target.isConnected) return undefined;
    if (target.closest('.tavrin-badge-image')) return openImage(card);
    if (event.altKey) {
      return selection.setSelectionOfListEntryByUuid({ ...ofEntry, isSelected: !selection.isListEntrySelected(ofEntry) });
    }
    return card.openAsModal ? openModal(card) : open(card, listEntry);
  };
}
