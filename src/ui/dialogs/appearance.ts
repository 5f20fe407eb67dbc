import { uniqueId } from 'lodash-es';
import type { DialogConfig, DialogMode, DockMode } from '../contracts';

type Page = DialogConfig | undefined;
type Ids = readonly string[];

/** Determines the controls and CSS classes of a container. `created` is its first page. */
export function makeAppearance(created: DialogConfig) {
  const isCloseIconVisible = (previousDialog: Page, mode: DialogMode | undefined) =>
    !(created.mode === 'inline' && created.inlineContainer) && !previousDialog && !created.isForm && mode !== 'modal';
  const isCloseIconOnTheLeft = (dockMode: DockMode) => (created.mode === 'overlay' && dockMode === 'none') || dockMode === 'outerLeft';

  let nameOfToggle: string | undefined;

  const appearance = {
    getNameOfToggle: () => (nameOfToggle ??= nameOf(created.toggleElement)),

    shouldHeaderBeVisible: ({ currentDialog, masterDialog, previousDialog }: Record<`${'current' | 'master' | 'previous'}Dialog`, Page>) =>
      Boolean(previousDialog || masterDialog?.showHeader || currentDialog?.showHeader),

    shouldSubmitButtonBeVisible: (state: {
      currentDialog: Page;
      previousDialog: Page;
      submitInProgressDialogIds: Ids;
      mode?: DialogMode;
    }) =>
      state.submitInProgressDialogIds.length === 0 &&
      Boolean(state.currentDialog?.isWizard || (!state.previousDialog && (created.isForm || state.mode === 'modal'))),

    shouldSubmitSpinnerBeVisible: (state: { currentDialog: Page; previousDialog: Page; submitInProgressDialogIds: Ids }) =>
      state.submitInProgressDialogIds.length > 0 && Boolean(created.isForm && (!state.previousDialog || state.currentDialog?.isWizard)),

    /** Whether the back button submits the page. */
    shouldBackButtonSubmitSpinnerBeVisible: (state: { currentDialog: Page; previousDialog: Page; submitInProgressDialogIds: Ids }) =>
      state.submitInProgressDialogIds.length > 0 && Boolean(!state.currentDialog?.isWizard && state.previousDialog),

    shouldCancelButtonBeVisible: ({ previousDialog, masterDialog }: { previousDialog: Page; masterDialog: Page }) =>
      created.mode !== 'overlay' && !previousDialog && !masterDialog && Boolean(created.isForm),

    shouldCancelIconBeVisibleOnTheLeft: (state: { previousDialog: Page; mode?: DialogMode; dockMode: DockMode }) =>
      isCloseIconVisible(state.previousDialog, state.mode) && isCloseIconOnTheLeft(state.dockMode),

    shouldCancelIconBeVisibleOnTheRight: (state: { previousDialog: Page; mode?: DialogMode; dockMode: DockMode }) =>
      isCloseIconVisible(state.previousDialog, state.mode) && !isCloseIconOnTheLeft(state.dockMode),

    getDockIconClassNames: ({ mode }: { mode?: DialogMode }) => (mode === 'overlay' ? 'tvi tvi-pin2' : 'tvi tvi-dock-2'),

    getUndockIconClassNames: ({ mode, dockMode }: { mode?: DialogMode; dockMode: DockMode }) =>
      mode === 'inline' && dockMode === 'outerLeft' ? 'tvi tvi-pin1' : 'tvi tvi-max',

    getWindowClassNames(state: {
      currentDialog: Page;
      submitInProgressDialogIds: Ids;
      cancelInProgressDialogIds: Ids;
      mode?: DialogMode;
      accessoryBarIsVisible: boolean;
    }): string[] {
      const prefix = 'tavrin-ui-dialog-window--';
      return [
        prefix + state.mode,
        ...(state.currentDialog?.windowClassNames ?? []),
        ...(state.submitInProgressDialogIds.length > 0 ? [`${prefix}submit-in-progress`] : []),
        ...(state.cancelInProgressDialogIds.length > 0 ? [`${prefix}cancel-in-progress`] : []),
        ...(state.accessoryBarIsVisible ? [`${prefix}accessory-bar-is-visible`] : []),
      ];
    },

    getContainerClassNames(state: {
      currentDialog: Page;
      masterDialog: Page;
      previousDialog: Page;
      scrollTopMaster: number;
      scrollTopDetails: number;
    }): string[] {
      const { currentDialog, masterDialog } = state;
      return [
        ...(currentDialog?.dialogClassNames ?? []),
        ...(currentDialog && !appearance.shouldHeaderBeVisible(state) ? ['tavrin-ui-dialog--without-header'] : []),
        ...(masterDialog ? [...(masterDialog.dialogClassNames ?? []), 'tavrin-ui-dialog--master-details'] : []),
        ...(state.scrollTopMaster > 1 ? ['tavrin-ui-dialog--scrolled-master'] : []),
        ...(state.scrollTopDetails > 1 ? ['tavrin-ui-dialog--scrolled-details'] : []),
      ];
    },
  };
  return appearance;
}

/** Returns the accessible name of a dialog without a title: the label of the button that opened it. */
function nameOf(toggleElement: DialogConfig['toggleElement']) {
  const toggle = (toggleElement instanceof Element ? toggleElement : toggleElement?.[0]) as HTMLElement | undefined;
  // biome-ignore lint/performance/useDomNodeTextContent: without the layout, the lines of a row run together
  return toggle?.getAttribute('aria-label') || toggle?.getAttribute('title') || toggle?.innerText.replace(/\s+/g, ' ').trim().slice(0, 100);
}

/** Returns the accessible name of a dialog without a title or a toggle, which is the heading on its page. */
export function nameByHeading(box: HTMLElement) {
  const headings = [...box.querySelectorAll('.tavrin-ui-dialog__header__center, h1, h2')];
  const heading = headings.find(({ textContent }) => textContent.trim()) ?? headings[0];
  if (box.ariaLabel || !heading) return box.removeAttribute('aria-labelledby');
  heading.id ||= uniqueId('tavrin-ui-dialog-heading-');
  box.setAttribute('aria-labelledby', heading.id);
}

interface ViewState {
  currentDialog: Page;
  masterDialog: Page;
  previousDialog: Page;
  submitInProgressDialogIds: Ids;
  cancelInProgressDialogIds: Ids;
  mode?: DialogMode;
  dockMode: DockMode;
  accessoryBarIsVisible: boolean;
  scrollTopMaster: number;
  scrollTopDetails: number;
}

/** Returns the values that the container's template needs. */
export function describeView(appearance: ReturnType<typeof makeAppearance>, created: DialogConfig, state: ViewState) {
  const { masterDialog, currentDialog, previousDialog, mode } = state;
  return {
    windowClassNames: appearance.getWindowClassNames(state),
    boxClassNames: appearance.getContainerClassNames(state),
    role: mode === 'alert' ? 'alertdialog' : mode === 'inline' ? 'region' : 'dialog',
    isModal: mode !== 'inline' && mode !== 'dropdown',
    label: (masterDialog ?? currentDialog)?.title || appearance.getNameOfToggle(),
    hasHeader: appearance.shouldHeaderBeVisible(state),
    hasMaster: Boolean(masterDialog),
    masterTitle: masterDialog?.title,
    title: currentDialog?.title,
    canGoBack: Boolean(previousDialog),
    isGoingBack: appearance.shouldBackButtonSubmitSpinnerBeVisible(state),
    canCancel: appearance.shouldCancelButtonBeVisible(state),
    canCloseLeft: appearance.shouldCancelIconBeVisibleOnTheLeft(state),
    canCloseRight: appearance.shouldCancelIconBeVisibleOnTheRight(state),
    isForm: Boolean(created.isForm),
    canSubmit: appearance.shouldSubmitButtonBeVisible(state),
    isSubmitting: appearance.shouldSubmitSpinnerBeVisible(state),
    dockIcon: appearance.getDockIconClassNames(state),
    undockIcon: appearance.getUndockIconClassNames(state),
  };
}
