import { isEqual } from 'lodash-es';
import { ignoreCancel, isCancel } from '../../binding/ignoreCancel';
import { isTextField, setRestingKey } from '../../binding/utils/focus';
import { listViewModi } from '../../shared/constants/views';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { Uuid } from '../../shared/records';
import { unescapeHtml } from '../../shared/utils/html';
import { normalizeStringForLink } from '../../shared/utils/text';
import type { DialogHandle } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';
import type { ListPage } from './listPage';
import { endRest, restOnEntry } from './restingEntry';

/** Reason for closing the details when the URL has already changed. */
const leaving = 'list.entry:onExit';

/** Components that show the entry of the URL themselves. */
const componentsWithEntry = ['tavrin-wiki-view', 'tavrin-outline-view'];

/** Shows the entry of the URL in the docked details, unless the view's component shows it itself. */
export function followEntryState(page: ListPage, view: ViewModel, component: string) {
  const { list, $injector } = page;
  const $state = $injector.get('$state');
  const TavrinStore = $injector.get('TavrinStore');
  const TavrinUrlService = $injector.get('TavrinUrlService');
  const SelectedEntries = $injector.get('CollectionServiceSelectedEntries');
  const entryState = TavrinUrlService.getEntryStateName();

  /** Loads the entry of the URL. If it was moved to a list that the user can open, opens it there and resolves with null. */
  async function loadEntry(isLate: () => boolean) {
    const { entryAllId } = $state.params;
    const listEntry = await TavrinStore.entries({ listId: list.id }).loadEntryUsingAllId({ listEntryAllId: entryAllId });
    // after a change of the view, the details say that the entry was moved, as before
    const wasOpen = page.transition.params('from').entryAllId === entryAllId;
    const moved =
      listEntry.isMoved && !wasOpen && !isLate() ? await $injector.get('ListModelService').findMovedEntry(listEntry.uuid) : null;
    if (isLate()) return null;
    if (moved) TavrinUrlService.goToEntryState({ ...moved, includeView: false, options: { location: 'replace' } });
    return moved ? null : listEntry;
  }

  if (componentsWithEntry.includes(component)) {
    // the component deals with a missing entry
    if ($state.current.name === entryState) loadEntry(page.hasEnded).catch(console.info);
    return;
  }

  const getSelected = () => SelectedEntries.getSelectedListEntryUuids({ listId: list.id });
  let currentDialog: DialogHandle | null = null;
  /** The most recent request. Responses to earlier ones are ignored. */
  let wantedEntry: unknown = null;

  function closeDialog() {
    const dialog = currentDialog;
    currentDialog = null;
    dialog?.cancel(leaving);
  }

  let openUuid: Uuid | undefined;

  async function openEntry() {
    const wanted = {};
    wantedEntry = wanted;
    const isLate = () => page.hasEnded() || wantedEntry !== wanted;
    const selectedBefore = [...getSelected()];

    const listEntry = await loadEntry(isLate);
    if (!listEntry) return;

    const openDialog = async () => {
      const makeDetails = $injector.get('appConfig').getInContext('EntryDetailsDialog', { list });
      const dialog = await makeDetails?.({ list, listEntry, closeOnStateChange: false }).catch((error) => {
        // the code could not be loaded, and the user wants to return to the list
        if (isCancel(error) && !isLate()) TavrinUrlService.goToViewState({});
        throw error;
      });
      if (isLate()) return;
      if (!dialog) {
        closeDialog();
        return;
      }
      // when the details follow the selected table cell, the table keeps the focus, or the dialog over the cell
      const isInTable =
        view.type === listViewModi.TABLE && document.activeElement?.closest('[role="grid"], .tavrin-ui-dialog-window--dropdown');
      // the user has started to edit the title of a card before the details have loaded
      const isEditingCard = isTextField(document.activeElement) && document.activeElement?.closest('.tavrin-badge');
      await dialog.open({
        ...(((currentDialog && isInTable) || isEditingCard) && { keepCurrentFocus: true }),
        // closed below by the page: a container that is still asking about the navigation would not react
        shouldCloseOnStateChange: () => false,
        isOfState: true,
        dockableAs: 'entryDetails',
        preferredDockMode: $injector.get('TavrinUiDialogService').dockModes.outerRight,
        onToggle({ isOpen }) {
          if (!isOpen) {
            if (currentDialog !== dialog) return;
            currentDialog = null;
            // The user has closed the details. If the URL changed after the animation, a tap on the same entry would not open it again.
            // The same click may be opening a dialog.
            if ($state.transition || isLate()) return;
            // on a phone, Back would open the entry again instead of leaving the list
            const location = $injector.get('tavrinIsOnMobilePhone') ? 'replace' : true;
            TavrinUrlService.goToViewState({ options: { location, custom: { keepsDialogsOpen: true } } });
            return;
          }
          // another entry was requested in the meantime, or none
          if (isLate()) {
            dialog.cancel(leaving);
            return;
          }
          // keep the previous entry until the next one replaces it, so that the width of the list does not change
          closeDialog();
          currentDialog = dialog;
        },
      });
    };
    // cancelling the dialog is not an error
    void ignoreCancel(openDialog());

    openUuid = listEntry.uuid;
    // The user may have moved on in the table, whose next row will be opened too.
    const hasMovedOn = view.type === listViewModi.TABLE && !isEqual(getSelected(), selectedBefore);
    if (!hasMovedOn) SelectedEntries.replaceSelection({ listId: list.id, selectedUuids: [openUuid] });
    setRestingKey(openUuid);
    Promise.resolve($injector.get('TavrinRecentListEntriesService').setMostRecentListEntry({ listEntry })).catch(() => {});
    await TavrinUrlService.awaitCurrentStateTransition();
    if (isLate()) return;
    const entryName = normalizeStringForLink(unescapeHtml(listEntry.displayString));
    if (entryName === $state.params.entryName) return;
    Promise.resolve($state.go('.', { entryName }, { location: 'replace', custom: { keepsDialogsOpen: true } })).catch(() => {});
  }
  function reopen(uuid: Uuid) {
    const entry = $injector
      .get('CollectionService')
      .getVisibleEntries()
      .find((visible) => visible.uuid === uuid);
    TavrinUrlService.goToEntryState({ entryAllId: entry?.shortId ?? uuid });
  }
  const open = () => {
    const { entryAllId } = $state.params;
    openEntry().catch((error) => {
      console.info(error);
      if (error?.code !== TavrinErrorCodes.NOT_FOUND.code || page.hasEnded() || $state.params.entryAllId !== entryAllId) return;
      // the link is outdated: show the list, and tell the user that the entry does not exist
      const ToastService = $injector.get('ToastService');
      ToastService.create({ type: ToastService.ERROR, message: $injector.get('$translate').instant('ENTRY_NOT_FOUND') });
      TavrinUrlService.goToViewState({});
    });
  };

  page.onEnd(closeDialog);
  page.onEnd(() => {
    endRest();
    setRestingKey(undefined);
  });
  if ($state.current.name === entryState) open();

  const $transitions = $injector.get('$transitions');
  page.onEnd(
    $transitions.onSuccess({ to: entryState }, (transition) => {
      const [to, from] = [transition.params('to'), transition.params('from')];
      if (to.listShortId !== list.shortId || to.v !== view.shortId) return;
      const isSameEntry =
        transition.from().name === entryState && from.listShortId === to.listShortId && String(from.entryAllId) === String(to.entryAllId);
      if (!isSameEntry) open();
    }) as () => void,
  );
  let selectedBeforeLeaving: Uuid[] = [];
  page.onEnd($transitions.onCreate({ from: entryState, to: 'list' }, () => void (selectedBeforeLeaving = getSelected())) as () => void);
  page.onEnd(
    $transitions.onSuccess({ from: entryState, to: 'list' }, () => {
      wantedEntry = null;
      const isOneSelected = SelectedEntries.countSelectedListEntries({ listId: list.id }) === 1;
      // the click that has closed the details, or a quick arrow key after Escape, has already selected another entry
      const hasMovedOn = isOneSelected && !(isEqual(getSelected(), selectedBeforeLeaving) && getSelected()[0] === openUuid);
      if (hasMovedOn) setRestingKey(undefined);
      else {
        if (openUuid) restOnEntry(openUuid, list, SelectedEntries, reopen);
        if (isOneSelected) SelectedEntries.resetSelection({ listId: list.id });
      }
      closeDialog();
    }) as () => void,
  );
}
