import { isReleaseOfGesture } from '../../binding/directives/press';
import { ignoreCancel } from '../../binding/ignoreCancel';
import type { Injector } from '../../framework/injectables';
import type { ListEntry } from '../../shared/records';
import type { CardScope } from './cardScope';

/** These handle their own clicks. */
const controls = '.tavrin-badge-checkbox, .tavrin-badge-hover-buttons, .tavrin-user-tags-control';

/** What a click on a card does: it opens the entry or changes the selection. */
export function makeCardClicks({ $injector, scope }: { $injector: Injector; scope: CardScope }) {
  const { list$, listEntry$ } = scope;

  function goTo({ shortId, uuid }: ListEntry) {
    if (scope.noActionOnOpen) return;
    $injector.get('TavrinUrlService').goToEntryState({
      listShortId: list$.getValue().shortId,
      entryAllId: shortId || uuid,
      relativeToCurrentState: true,
    });
  }

  function open(listEntry: ListEntry) {
    scope.onOpen({ args: { openAsModal: false, listEntry } });
    goTo(listEntry);
  }

  function openDetailsView(event: Event | JQuery.Event) {
    event.preventDefault();
    open(listEntry$.getValue());
  }

  function openModal() {
    const listEntry = listEntry$.getValue();
    scope.onOpen({ args: { openAsModal: true, listEntry } });
    if (scope.noActionOnOpen) return;
    ignoreCancel($injector.get('EntryService').openEntryModal({ list: list$.getValue(), listEntry, reloadListEntry: true }));
  }

  /** What a repetition promises becomes an entry when somebody wants to open it. */
  async function createOccurrence({ occurrence }: ListEntry) {
    try {
      await $injector.get('TavrinConfirmService').confirm({
        title: $injector.get('$translate').instant('RECURRENCE.VIRTUAL_OCCURRENCES.CREATE_ENTRY'),
        text: $injector.get('$translate').instant('RECURRENCE.VIRTUAL_OCCURRENCES.CREATE_ENTRY_INFO'),
        okButtonText: $injector.get('$translate').instant('BUTTONS.CREATE'),
        okButtonClass: 'tavrin-button-primary',
        cancelButtonText: $injector.get('$translate').instant('BUTTONS.CANCEL'),
      });
      const { ruleId, sequence } = occurrence!;
      const path = `lists/${list$.getValue().id}/recurrence/rules/${ruleId}/occurrences`;
      open((await $injector.get('TavrinRest').post(path, { sequence })) as ListEntry);
    } catch {
      // cancelled, or told by the client's own error handling: the card stays as it is
    }
  }

  function onClick(event: JQuery.ClickEvent) {
    if (event.isDefaultPrevented()) return undefined;
    // the card is a link for the browser's own menu; it goes there itself
    event.preventDefault();
    if (isReleaseOfGesture(event, $injector.get('TavrinGlobalEventService')) || scope.badgeIsInEditMode$.getValue()) return undefined;

    const selection = $injector.get('CollectionServiceSelectedEntries');
    const listEntry = listEntry$.getValue();
    const listId = list$.getValue().id;
    const ofEntry = { listId, listEntryUuid: listEntry.uuid, isDeprecated: Boolean(listEntry.deprecated_at) };
    if (selection.isEntrySelectionModeActive({ listId })) return selection.toggleListEntrySelected(ofEntry);
    if ((listEntry as { ACCESS_DENIED?: true }).ACCESS_DENIED) return undefined;
    if (scope.isVirtualOccurrence$.getValue()) return createOccurrence(listEntry);

    const target = event.target as Element;
    if (target.closest(controls) || !target.isConnected) return undefined;
    if (target.closest('.tavrin-badge-image')) return scope.filesController.onBadgeImageClick();
    if (event.altKey) {
      return selection.setSelectionOfListEntryByUuid({ ...ofEntry, isSelected: !selection.isListEntrySelected(ofEntry) });
    }
    return scope.openAsModal ? openModal() : openDetailsView(event);
  }

  return { onClick, openDetailsView };
}
