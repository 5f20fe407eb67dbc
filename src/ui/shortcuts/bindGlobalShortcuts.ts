import { ignoreCancel } from '../../binding/ignoreCancel';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { runBlock } from '../../framework/runBlocks';
import { revertErrors } from '../../shared/sdkConstants';
import type { ToastFields } from '../contracts';

/** Texts for the reasons why a change cannot be undone or redone. */
const reasonTexts: Record<string, string> = {
  [revertErrors.hasNoUndo]: 'UNDO_IMPOSSIBLE',
  [revertErrors.isUnknown]: 'UNDO_IMPOSSIBLE',
  [revertErrors.isRunning]: 'UNDO_BUSY',
  [revertErrors.isBusy]: 'UNDO_BUSY',
  [revertErrors.nothingToUndo]: 'NOTHING_TO_UNDO',
  [revertErrors.nothingToRedo]: 'NOTHING_TO_REDO',
};

/** The time in ms after which the message says that an undo is still running. */
const SLOW = 500;

/** A question has to be answered before the page behind it changes. */
const isQuestionOpen = () => document.querySelector('.tavrin-ui-dialog-window--alert:not(.tavrin-ui-dialog-window--leave)') !== null;

/** This runs before any screen exists, so the handlers below only receive keys that no screen uses. */
export const bindGlobalShortcuts = inject(
  [
    '$injector',
    'AuthenticationService',
    'GlobalShortcutsService',
    'ShortcutService',
    'TavrinShortcutLogic',
    'tavrinIsInsideElectron',
    'tavrinIsOnMobile',
  ],
  ($injector, AuthenticationService, GlobalShortcutsService, ShortcutService, TavrinShortcutLogic, isInDesktopShell, isOnMobile) => {
    if (isOnMobile) return;

    let running = 0;
    /** A key that is held down repeats faster than the server responds, and must not go on reverting after it is released. */
    const isHeldDown = (event: Event) =>
      ((event as Event & { originalEvent?: KeyboardEvent }).originalEvent?.repeat ?? false) && running > 0;

    async function runWithToast(change: 'undo' | 'redo') {
      const ToastService = $injector.get('ToastService');
      const $translate = $injector.get('$translate');
      const [title, waiting, failure] = {
        undo: ['RICH_TEXT_EDITOR.BUTTON_BAR.UNDO', 'UNDO_RUNNING', 'UNDO_FAILED'],
        redo: ['RICH_TEXT_EDITOR.BUTTON_BAR.REDO', 'REDO_RUNNING', 'REDO_FAILED'],
      }[change].map((id) => $translate.instant(id));
      const show = (fields: Partial<ToastFields>) => ToastService.create({ title, ...fields });
      // while one is running, the next one only shows its result
      const toast = running ? undefined : show({ showSpinner: true });
      const finish = (fields: Partial<ToastFields>, timeout: number) => {
        const result = { title, showSpinner: false, showOkayButton: true, ...fields };
        const shown = toast ?? show(result);
        shown.update(result);
        shown.setToastTimeout(timeout);
      };
      const timer = setTimeout(() => toast?.update({ title: waiting }), SLOW);
      running += 1;
      try {
        await $injector.get('TavrinStore')[change]();
        finish({ type: ToastService.SUCCESS }, 1500);
      } catch (error) {
        const { message: reason } = error as Error;
        if (reason === revertErrors.isRepeated) return;
        // some reasons are the id of a text
        const message = $translate.instant(reasonTexts[reason] ?? reason);
        finish({ type: ToastService.ERROR, title: failure, message }, 3000);
      } finally {
        clearTimeout(timer);
        running -= 1;
      }
    }

    /** Visitors can neither search lists nor add entries, so the browser handles these keys. */
    const isVisitor = () => AuthenticationService.isGuest();

    const handlers: Record<string, (event: Event) => void> = {
      OPEN_QUICK_ADD(event) {
        // the desktop shell has a menu item with this shortcut
        if (isVisitor() || isInDesktopShell || !GlobalShortcutsService.isAddEntrySupported()) return;
        event.preventDefault();
        GlobalShortcutsService.openAddEntryDialog();
      },
      OPEN_GLOBAL_SEARCH(event) {
        if (isVisitor() || !GlobalShortcutsService.isSearchSupported()) return;
        event.preventDefault();
        GlobalShortcutsService.openSearchDialog();
      },
      OPEN_SHORTCUT_DIALOG(event) {
        event.preventDefault();
        void ignoreCancel(ShortcutService.openDialog());
      },
      UNDO(event) {
        event.preventDefault();
        if (!isQuestionOpen() && !isHeldDown(event)) void runWithToast('undo');
      },
      REDO(event) {
        event.preventDefault();
        if (!isQuestionOpen() && !isHeldDown(event)) void runWithToast('redo');
      },
    };

    const matcher = TavrinShortcutLogic(
      'global-shortcuts',
      () => 'globalScope',
      () => true,
      ({ type }, event) => {
        try {
          handlers[type]?.(event as Event);
        } catch (error) {
          // an error must not disable the next shortcut
          console.error(error);
        }
      },
    );
    matcher.requestExclusiveKeyAccess();
    jQuery(document).on('keydown.globalScope', matcher.handleKey);
  },
);

runBlock('tavrin.shortcut', 'globalShortcuts', bindGlobalShortcuts);
