import { ObservableValue } from '../../binding/observableValue';
import { withoutSecrets } from '../../binding/texts/typedTexts';
import type { CloseReason, CloseRequest, DialogConfig } from '../contracts';

export interface PageLayout {
  all: readonly DialogConfig[];
  master: DialogConfig | undefined;
  details: readonly DialogConfig[];
}

interface Needs {
  $q: angular.IQService;
  /** The first page of the container. */
  first: DialogConfig;
  reasons: Record<
    | 'backButtonClicked'
    | 'cancelButtonClicked'
    | 'clickOutside'
    | 'listLost'
    | 'recordRemoved'
    | 'removedByUser'
    | 'replacedDetailsDialogs'
    | 'swipeToDismiss'
    | 'toggleButtonClicked'
    | 'toggleButtonDestroyed',
    CloseReason
  >;
  hasRoomForMasterAndDetails(): boolean;
  /** Returns the texts that the user has typed, in the fields that match the selector. */
  readTypedTexts(page: DialogConfig, fields?: string): string[];
  /** Lets the user copy what they have typed into a form that has closed by itself. */
  offerTexts(page: DialogConfig, texts: string[]): void;
  /** Sets the direction of the next page transition. */
  slideTo(page: 'next' | 'previous' | null): void;
  /** Runs a digest, so that callbacks of promises run immediately instead of with the next key press. */
  digest(): void;
  /** Called with the last pages when all pages are closed. The container then closes as well. */
  leave(pages: readonly DialogConfig[], reason: CloseReason | undefined): void;
  /** Resolves to false if a dropdown that belongs to the pages stays open. */
  closeDropdown(): Promise<boolean>;
}

interface CloseStep {
  page: DialogConfig;
  isSubmit?: boolean;
  reason: CloseReason | undefined;
  /** How the page is removed from the stack: with or without a transition, or by the caller. */
  removal?: 'slide' | 'plain' | 'byCaller';
  /** Asks whether to discard a half-filled form. Without it, the form stays open. */
  confirmDiscard?: () => PromiseLike<boolean>;
  /** All pages that the user wants to close. */
  closing?: readonly DialogConfig[];
  /** Called after the page is closed, even if its close handler takes long. */
  afterwards?: () => unknown;
}

const pagesFromTop = (pages: readonly DialogConfig[]) => pages.filter(({ isClosed }) => !isClosed).toReversed();

/**
 * Manages the pages of a container: a master page if there is enough space, and a stack of detail pages. The close handler of each
 * page determines whether it closes. Only one page at a time is asked, and further requests are ignored in the meantime.
 */
export function makePageStack(needs: Needs) {
  const { $q, first, reasons, hasRoomForMasterAndDetails, readTypedTexts, offerTexts, slideTo, digest, leave, closeDropdown } = needs;
  const submitInProgress$ = ObservableValue<readonly string[]>([]);
  const cancelInProgress$ = ObservableValue<readonly string[]>([]);
  const layout$ = ObservableValue(arrange([first]));
  let isLeaving = false;
  let lastAddition: Promise<unknown> = Promise.resolve();

  function arrange(all: readonly DialogConfig[]): PageLayout {
    const master = all[0]?.useAsMaster && hasRoomForMasterAndDetails() ? all[0] : undefined;
    return { all, master, details: master ? all.slice(1) : all };
  }
  const getPages = () => layout$.getValue().all;
  const setPages = (pages: readonly DialogConfig[]) => layout$.setValue(arrange(pages));
  const isAsking = () => submitInProgress$.getValue().length > 0 || cancelInProgress$.getValue().length > 0;

  function remove(pages: readonly DialogConfig[], reason: CloseReason | undefined, slides = true) {
    if (isLeaving) return;
    const rest = getPages().filter((page) => !pages.includes(page));
    if (rest.length === 0 && slides) {
      isLeaving = true;
      leave(pages, reason);
      return;
    }
    if (slides) slideTo('previous');
    setPages(rest);
  }

  /** Whether the reason may be unintentional, because the user wanted to do something else. */
  const isAccidental = (reason: CloseReason | undefined) => reason === reasons.clickOutside || reason === reasons.swipeToDismiss;
  /** Closing a page that is no form, or that keeps drafts, discards nothing. */
  const getTypedTexts = (page: DialogConfig, fields?: string, includesKept = false) =>
    page.isForm && (includesKept || !page.keepsTexts) ? readTypedTexts(page, fields) : [];
  const isHalfFilled = (page: DialogConfig) => getTypedTexts(page).length > 0;

  /** Closes a page if its close handler agrees. Resolves with whether the page has closed. */
  async function close(step: CloseStep): Promise<boolean> {
    const { page, isSubmit = false, removal = 'slide', afterwards = () => {}, confirmDiscard, closing = [page] } = step;
    if (page.isClosed || isLeaving || isAsking()) return page.isClosed;
    const reason = step.reason === reasons.toggleButtonDestroyed && page.isRemovedByUser ? reasons.removedByUser : step.reason;
    // A cancelled page also has a result if the user saves it when asked.
    const isWizard = Boolean(page.isWizard) && removal === 'slide';
    // Do not discard a half-filled form by accident, unless its close handler has asked the user first.
    let isKept =
      (isAccidental(reason) || confirmDiscard !== undefined) &&
      (isHalfFilled(page) || (Boolean(page.isWizard) && closing.some(isHalfFilled)));
    const isLost = [reasons.toggleButtonDestroyed, reasons.listLost, reasons.recordRemoved].includes(reason!);
    const lostTexts = isLost ? getTypedTexts(page, withoutSecrets) : [];
    let isRefused = false;
    let isDecided = false;
    let isDecidedAtOnce = false;
    let hasEnded = false;

    async function finish() {
      if (isWizard) await endWizard(page, reason);
      await afterwards();
    }
    const decide = (settle: () => void) => {
      if (isDecided) return;
      isDecided = true;
      const onClosed = (hasResult: boolean) => {
        if (removal !== 'byCaller' && !(isWizard && hasResult)) remove([page], reason, removal === 'slide');
        if (hasEnded) void finish();
        // the caller awaits the result, and so gets it one step later
        queueMicrotask(digest);
      };
      page.deferred.promise.then(
        () => onClosed(true),
        () => onClosed(false),
      );
      settle();
    };
    const rejectWithoutQuestion = () => decide(() => page.deferred.reject(reason));
    const request: CloseRequest = {
      reasonToClose: reason,
      isSubmit,
      isCancel: !isSubmit,
      isLost,
      asksToDiscard: confirmDiscard !== undefined,
      resolve: (result) => decide(() => page.deferred.resolve(result)),
      reject() {
        if (isKept) isRefused = true;
        else {
          rejectWithoutQuestion();
          if (lostTexts.length > 0) offerTexts(page, lostTexts);
        }
      },
      rejectWithoutQuestion,
    };

    const inProgress$ = isSubmit ? submitInProgress$ : cancelInProgress$;
    inProgress$.setValue([first.id]);
    try {
      const result = $q.when(page.closeHandler(request));
      isKept = false;
      isDecidedAtOnce = isDecided;
      if (isDecidedAtOnce) {
        digest();
        // code that has waited for the result may now close the page below
        inProgress$.setValue([]);
      }
      await result;
    } catch (error) {
      // The page stays open. Errors were already shown to the user, except programming errors.
      if (error instanceof Error) console.error(error);
    }
    if (!isDecidedAtOnce) inProgress$.setValue([]);
    hasEnded = true;
    if (page.isClosed) await finish();
    if (isRefused && !isDecided && (await confirmDiscard?.())) {
      return close({ ...step, reason: reasons.cancelButtonClicked, confirmDiscard: undefined });
    }
    return isDecided;
  }

  /** Closes the pages above the given one. Resolves with false if one of them stays open and so keeps the pages beneath it open. */
  async function closeAbove(
    page: DialogConfig,
    reason: CloseReason | undefined,
    toStep = (above: DialogConfig): CloseStep => ({ page: above, reason }),
  ) {
    const pages = getPages();
    for (const above of pagesFromTop(pages.slice(pages.indexOf(page) + 1))) {
      const isGone = await close(toStep(above));
      if (!isGone && isAccidental(reason)) return false;
    }
    return true;
  }

  /** Closes a master page without a details page. */
  async function closeLonelyMaster(reason: CloseReason | undefined) {
    const { master, details } = layout$.getValue();
    if (master && details.every(({ isClosed }) => isClosed)) await close({ page: master, reason });
  }

  /** Closes all pages with the result of the last one, if it has one. Their own close handlers are not called. */
  async function endWizard(page: DialogConfig, reason: CloseReason | undefined) {
    let result: unknown;
    try {
      result = await page.deferred.promise;
    } catch {
      return;
    }
    const others = pagesFromTop(getPages());
    for (const other of others) {
      other.deferred.resolve(result);
      // a state change may have cancelled the page just before; code that waits for the result handles this itself
      await other.deferred.promise.then(
        () => {},
        () => {},
      );
    }
    remove([page, ...others], reason);
  }

  async function add(page: DialogConfig, slides: () => boolean) {
    if (isLeaving) return false;
    // it was cancelled while it waited for the previous pages
    if (page.isClosed) return true;
    const { all, master, details } = layout$.getValue();
    if (page.useAsMaster && !master) {
      setPages([page, ...all]);
      return true;
    }
    if (page.useAsDetails && master) {
      let isReplaced = false;
      const reason = reasons.replacedDetailsDialogs;
      for (const detail of pagesFromTop(details)) {
        await close({ page: detail, reason, removal: 'byCaller', afterwards: () => isReplaced && remove([detail], reason) });
      }
      if (isLeaving) return false;
      isReplaced = true;
      slideTo(null);
      // a page that refused to close stays below the new one and keeps its input
      setPages([...getPages().filter(({ isClosed }) => !isClosed), page]);
      return true;
    }
    if (slides()) slideTo('next');
    setPages([...all, page]);
    return true;
  }

  async function cancel(page: DialogConfig, reason: CloseReason | undefined, confirmDiscard?: CloseStep['confirmDiscard']) {
    const pages = getPages();
    if (page.isClosed || !pages.includes(page)) return;
    const closing = pages.slice(pages.indexOf(page));
    let isDiscarded = false;
    const ask = confirmDiscard && (async () => (isDiscarded = await confirmDiscard()));
    // The user is asked once for all pages of a wizard.
    const toStep = (other: DialogConfig): CloseStep =>
      isDiscarded && other.isWizard
        ? { page: other, reason: reasons.cancelButtonClicked }
        : { page: other, reason, confirmDiscard: ask, closing };
    if (!(await closeAbove(page, reason, toStep))) return;
    await close({ ...toStep(page), afterwards: () => closeLonelyMaster(reason) });
  }

  return {
    layout$: layout$.readOnly(),
    submitInProgress$,
    cancelInProgress$,
    isLeaving: () => isLeaving,
    clear: () => layout$.setValue({ all: [], master: undefined, details: [] }),

    /** Adds pages one after another. Resolves with false if the container was closing, so that the page needs another container. */
    add(page: DialogConfig, slides: () => boolean): Promise<boolean> {
      const addition = lastAddition.then(() => add(page, slides));
      lastAddition = addition.catch(() => {});
      return addition;
    },

    /** Replaces all pages with the new one. */
    async recycle(page: DialogConfig) {
      const before = getPages();
      setPages([page, ...before]);
      for (const other of pagesFromTop(before)) await close({ page: other, reason: 'recycle', removal: 'plain' });
    },

    async submit(page: DialogConfig, reason: CloseReason | undefined) {
      if (page.isClosed || !getPages().includes(page)) return;
      // clicking the highlighted row of a master page returns to its page
      if (reason === reasons.toggleButtonClicked && page.useAsDetails && layout$.getValue().master) {
        await closeAbove(page, reasons.replacedDetailsDialogs);
        return;
      }
      if (page.isForm && !(await closeDropdown())) return;
      if (page.isAction && (reason === reasons.backButtonClicked || reason === reasons.toggleButtonClicked)) return cancel(page, reason);
      await closeAbove(page, reason);
      await close({ page, isSubmit: true, reason, afterwards: () => (page.isWizard ? undefined : closeLonelyMaster(reason)) });
    },

    cancel,
    closeDropdown,
    getTypedTexts: (fields = '', includesAll = false) =>
      getPages().flatMap((page) => {
        if (includesAll && !page.isForm) return readTypedTexts(page, `${fields}:focus`);
        return page.isOfState && !includesAll ? [] : getTypedTexts(page, fields || undefined);
      }),
    isHalfFilled: () => getPages().some((page) => !page.isOfState && getTypedTexts(page, undefined, true).length > 0),
    hasLongText: (page: DialogConfig) => getTypedTexts(page, 'textarea, [aria-multiline="true"]').length > 0,
  };
}
