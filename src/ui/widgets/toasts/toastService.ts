/*
 * Keeps the list of shown toasts and creates the objects in it. create either returns the toast
 * that already has the given key or adds a new one, and in doing so drops an earlier report of the
 * same failure. A toast carries its own dismiss, update and timeout functions, which find it in
 * the list by id. The list is replaced rather than changed in place, and others get it read-only,
 * so changes go through these functions.
 */
import { isEqual, omitBy, uniqueId } from 'lodash-es';
import type { AnyEvent } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { Toast, ToastFields, ToastService } from '../../contracts';

/** Whether an element inside of the toast has already handled the click. */
const isPrevented = (event: AnyEvent) => ('isDefaultPrevented' in event ? event.isDefaultPrevented() : event.defaultPrevented);

/** Whether the toast reports the same failure, so that the next attempt replaces it. Buttons and handlers may belong to different things. */
const isSameFailure = (toast: Toast, { type, title, message, showCustomButton, customDropdown, onClick, onClose }: ToastFields) =>
  type === 'error' &&
  !(showCustomButton || customDropdown || onClick || onClose) &&
  toast.type === type &&
  toast.title === title &&
  toast.message === message;

module('tavrin.ui.toasts').factory(
  'ToastService',
  inject(['$injector', '$q', '$timeout', '$translate', '$window'], ($injector, $q, $timeout, $translate, $window): ToastService => {
    const toasts$ = ObservableValue<readonly Toast[]>([]);

    /**
     * Dismisses the toast on click, but not after a drag or a text selection, or if an element inside the toast has handled the
     * click.
     */
    function dismissOnClick(event: AnyEvent, toast: Toast) {
      // Looked up at the time of the click, so toasts can be created without this service having
      // been loaded.
      const wasDrag = $injector.get('TavrinGlobalEventService').didCursorMoveDuringLastClick();
      if (!wasDrag && !isPrevented(event)) toast.dismiss();
    }

    function reloadPage(event: AnyEvent, toast: Toast) {
      if (isPrevented(event)) return;
      // Dismissing comes first, so that onClose runs before the page goes away.
      toast.dismiss();
      $window.location.reload();
    }

    // timeout and renderOnTop only matter during creation and are kept out of the toast's fields.
    function makeToast({ timeout, renderOnTop, ...options }: Parameters<ToastService['create']>[0]): Toast {
      const id = uniqueId('toast_');
      // Leaves out what belongs to a button that is not shown, so a handler passed without its
      // show flag has no effect.
      const when = <Value>(isShown: boolean | undefined, value: Value) => (isShown ? value : undefined);
      const { showOkayButton, showReloadButton, showLinkButton, showCustomButton } = options;

      const toast: Toast = {
        ...options,
        id,
        okayButtonTitle: options.okayButtonTitle ?? $translate.instant('TOASTS.OKAY'),
        reloadButtonTitle: options.reloadButtonTitle ?? $translate.instant('TOASTS.RELOAD'),
        linkButtonTitle: options.linkButtonTitle ?? '',
        customButtonTitle: options.customButtonTitle ?? '',
        customButtonText: options.customButtonText ?? '',
        customButtonIcon: when(showCustomButton, options.customButtonIcon),
        linkUiSref: when(showLinkButton, options.linkUiSref) ?? '',
        linkText: when(showLinkButton, options.linkText) ?? '',
        onOkayButtonClicked: when(showOkayButton, options.onOkayButtonClicked ?? dismissOnClick),
        onReloadButtonClicked: when(showReloadButton, options.onReloadButtonClicked ?? reloadPage),
        onCustomButtonClicked: when(showCustomButton, options.onCustomButtonClicked ?? (() => {})),
        onLinkButtonClicked: when(showLinkButton, options.onLinkButtonClicked ?? dismissOnClick),
        onClick: options.onClick === undefined ? dismissOnClick : options.onClick || (() => {}),
        isCustomOnClick: Boolean(options.onClick),
        onClose: options.onClose ?? (() => {}),

        dismiss() {
          // update puts a copy into the list, so the onClose that counts is the one found there,
          // not that of the original object.
          const shown = toasts$.getValue().find((candidate) => candidate.id === id) ?? toast;
          // Only false keeps the toast; an onClose that returns nothing lets it go.
          if (shown.onClose?.() === false) return;
          // The list is read again because onClose may have changed it. If the toast is already
          // gone, no new list is set and nobody is notified.
          if (toasts$.getValue().some((candidate) => candidate.id === id)) {
            toasts$.setValue(toasts$.getValue().filter((candidate) => candidate.id !== id));
          }
        },
        setToastTimeout(milliseconds) {
          $timeout(toast.dismiss, milliseconds);
        },
        update(fields) {
          // A field given as undefined keeps its value, while false or an empty string replaces
          // it.
          const given = omitBy(fields, (value) => value === undefined) as Partial<ToastFields>;
          // The toast returned by create is not changed, only its entry in the list. After a
          // dismissal no id matches, so an update does not bring the toast back.
          toasts$.setValue(toasts$.getValue().map((candidate) => (candidate.id === id ? { ...candidate, ...given } : candidate)));
        },
      };
      if (typeof timeout === 'number') toast.setToastTimeout(timeout);
      return toast;
    }

    const service: ToastService = {
      DEFAULT: '',
      ERROR: 'error',
      SUCCESS: 'success',
      WARNING: 'warning',
      toasts$: toasts$.readOnly(),

      create(options) {
        const key = options.uniqueKey ?? null;
        // Keys are compared by content, so { id: 3 } matches another { id: 3 }. The toast found is
        // returned as it is, and the new options are ignored.
        const shown = key !== null && toasts$.getValue().find(({ uniqueKey }) => isEqual(uniqueKey, key));
        if (shown) return shown;
        const toast = makeToast(options);
        // A replaced failure leaves without its onClose being called, and the new one takes its
        // place in the order as any other toast.
        const others = toasts$.getValue().filter((other) => !isSameFailure(other, options));
        toasts$.setValue(options.renderOnTop === true ? [toast, ...others] : [...others, toast]);
        return toast;
      },

      createSpinner(promise, options = {}) {
        // false instead of undefined matters here: undefined would make a click dismiss the toast
        // while the work is still going on.
        const toast = service.create({ ...options, showSpinner: options.showSpinner ?? true, onClick: options.onClick ?? false });
        // finally passes on the result or the rejection of the promise, so callers can await this
        // instead of their own promise.
        return $q.resolve(promise).finally(() => toast.dismiss());
      },
    };
    return service;
  }),
);
