import { ignoreCancel } from '../../binding/ignoreCancel';
import { isTextField } from '../../binding/utils/focus';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import { listViewModi } from '../../shared/constants/views';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { Uuid } from '../../shared/records';
import { unescapeHtml } from '../../shared/utils/html';
import { normalizeStringForLink } from '../../shared/utils/text';
import type { DialogHandle } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';
import { letArrowKeysGoOnFrom } from './closedEntry';
import type { ListPage } from './listPage';

/** Why the page itself closes the details of an entry: the address has changed already. */
const leaving = 'list.entry:onExit';

/** They have a place of their own for the entry of the address. */
const componentsWithEntry = ['tavrin-wiki-view', 'tavrin-outline-view'];

/** Shows the entry of the address in the docked details, unless the component that draws the view does. */
export function followEntryState(page: ListPage, view: ViewModel, component: string) {
  const { list, $injector } = page;
  if (componentsWithEntry.includes(component)) return;

  const $state = $injector.get('$state');
  const TavrinStore = $injector.get('TavrinStore');
  const TavrinUrlService = $injector.get('TavrinUrlService');
  const SelectedEntries = $injector.get('CollectionServiceSelectedEntries');
  const entryState = TavrinUrlService.getEntryStateName();

  let currentDialog: DialogHandle | null = null;
  /** What was asked for last: an answer to an earlier address is late. */
  let wantedEntry: unknown = null;

  function closeDialog() {
    const dialog = currentDialog;
    currentDialog = null;
    dialog?.cancel(leaving);
  }

  let openUuid: Uuid | undefined;
  let forgetClosedEntry = () => {};

  async function openEntry() {
    const { entryAllId } = $state.params;
    const wanted = {};
    wantedEntry = wanted;
    const isLate = () => page.hasEnded() || wantedEntry !== wanted;

    const listEntry = await TavrinStore.entries({ listId: list.id }).loadEntryUsingAllId({ listEntryAllId: entryAllId });
    if (isLate()) return;

    const openDialog = async () => {
      const dialog = await $injector.get('appConfig').getInContext('EntryDetailsDialog', { list })?.({
        list,
        listEntry,
        closeOnStateChange: false,
      });
      if (isLate()) return;
      if (!dialog) {
        closeDialog();
        return;
      }
      // details that follow the cursor of a table leave the keyboard to its cells
      const isInTable = view.type === listViewModi.TABLE && document.activeElement?.closest('[role="grid"]');
      // the title of a card was faster than its details
      const isEditingCard = isTextField(document.activeElement) && document.activeElement?.closest('.tavrin-badge');
      await dialog.open({
        ...(((currentDialog && isInTable) || isEditingCard) && { keepCurrentFocus: true }),
        // the page closes it below; a container that is still asking about the change of state would not listen
        shouldCloseOnStateChange: () => false,
        isOfState: true,
        dockableAs: 'entryDetails',
        preferredDockMode: $injector.get('TavrinUiDialogService').dockModes.outerRight,
        onToggle({ isOpen }) {
          if (!isOpen) return;
          // meanwhile another entry was asked for, or none
          if (isLate()) {
            dialog.cancel(leaving);
            return;
          }
          // the last entry stays until the next one stands in its place: the list beside them keeps its width
          closeDialog();
          currentDialog = dialog;
        },
        onClosingAnimationComplete(reason) {
          if (currentDialog === dialog) currentDialog = null;
          // closed by the user: the address has to follow, unless he has opened another entry meanwhile
          if (reason !== leaving && reason !== reasonsToCloseDialog.stateChange && !isLate()) TavrinUrlService.goToViewState({});
        },
      });
    };
    // a dialog that is cancelled or does not open leaves the rest as it is
    ignoreCancel(openDialog());

    openUuid = listEntry.uuid;
    SelectedEntries.replaceSelection({ listId: list.id, selectedUuids: [openUuid] });
    Promise.resolve($injector.get('TavrinRecentListEntriesService').setMostRecentListEntry({ listEntry })).catch(() => {});
    await TavrinUrlService.awaitCurrentStateTransition();
    if (isLate()) return;
    const entryName = normalizeStringForLink(unescapeHtml(listEntry.displayString));
    if (entryName === $state.params.entryName) return;
    Promise.resolve($state.go('.', { entryName }, { location: 'replace', custom: { keepsDialogsOpen: true } })).catch(() => {});
  }
  const open = () => {
    const { entryAllId } = $state.params;
    openEntry().catch((error) => {
      console.info(error);
      if (error?.code !== TavrinErrorCodes.NOT_FOUND.code || page.hasEnded() || $state.params.entryAllId !== entryAllId) return;
      // an old link: the list is there, and says what is not
      const ToastService = $injector.get('ToastService');
      ToastService.create({ type: ToastService.ERROR, message: $injector.get('$translate').instant('ENTRY_NOT_FOUND') });
      TavrinUrlService.goToViewState({});
    });
  };

  page.onEnd(closeDialog);
  page.onEnd(() => forgetClosedEntry());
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
  page.onEnd(
    $transitions.onSuccess({ from: entryState, to: 'list' }, () => {
      wantedEntry = null;
      if (SelectedEntries.countSelectedListEntries({ listId: list.id }) === 1) SelectedEntries.resetSelection({ listId: list.id });
      closeDialog();
      forgetClosedEntry();
      if (openUuid) forgetClosedEntry = letArrowKeysGoOnFrom(openUuid, list, SelectedEntries);
    }) as () => void,
  );
}
