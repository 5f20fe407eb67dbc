import { groupBy } from 'lodash-es';
import { hasAllLines, offerToCopy } from '../../binding/offerLostText';
import { labelled } from '../../binding/utils/labelled';
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';
import { tavrinSDKConstants } from '../../shared/sdkConstants';
import { shorten } from '../../shared/utils/text';
import type { ToastOptions } from '../../ui/contracts';
import type { WorkerError } from '../contracts';

const {
  QUOTA_EXCEEDED,
  SOCKET_ERROR,
  INDEXED_DB_INVALID_STATE,
  SHARED_WORKER_ALIVE_REQUEST_FAILED,
  PLACE_WAS_ARCHIVED,
  MOVE_WAS_DROPPED,
  PLACE_OF_TEXT_WAS_ARCHIVED,
  PLACE_OF_TEXT_WAS_DELETED,
  NEWER_VALUES_WERE_KEPT,
  USED_ENTRIES_WERE_KEPT,
  TEXTS_OF_BOTH_WERE_KEPT,
  ADDED_ENTRIES_ARE_WITHHELD,
  CHANGED_ENTRIES_ARE_WITHHELD,
} = tavrinSDKConstants.workerErrors;

type LostText = Pick<WorkerError, 'uuid' | 'displayString'> & { text: string };

/** Returns the texts of one entry below its title, which may be one of them. */
function withName(texts: readonly LostText[]): string {
  const name = texts.at(-1)?.displayString ?? '';
  const others = texts.flatMap(({ text }) => (text === name ? [] : text));
  return others.length > 0 ? labelled(name, others.join('\n')) : name;
}

/** Handles errors of the data SDK itself. */
runBlock(
  'tavrin.sdk',
  'workerErrors',
  inject(
    ['$injector', '$rootScope', '$translate', 'globals', 'tavrinIsInsideElectron', 'TavrinStore', 'ToastService'],
    ($injector, $rootScope, { instant: translate }, { isMobileApp }, isInDesktopShell, TavrinStore, ToastService) => {
      /** Explains how to reset a broken store, which depends on the browser or shell. */
      function suggestion() {
        if (isMobileApp || isInDesktopShell) return translate('STORE.ERROR_MESSAGES.INDEXED_DB_INVALID_STATE_SUGGESTION_APP');
        return TavrinStore.isUsingSharedWorker()
          ? translate('STORE.ERROR_MESSAGES.INDEXED_DB_INVALID_STATE_SUGGESTION_WEB_SHARED_WORKER')
          : translate('STORE.ERROR_MESSAGES.INDEXED_DB_INVALID_STATE_SUGGESTION_WEB');
      }

      /** The texts in the shown messages, by the type of the error. */
      const offered = new Map<string, LostText[]>();

      /** Shows all texts in one message, because a whole page may have been removed. */
      function offerText(type: string, lost: LostText) {
        const toasts = ToastService.toasts$.getValue();
        const shown = toasts.find(({ uniqueKey }) => uniqueKey === type);
        const others = (shown && offered.get(type)) ?? [];
        const isOffered =
          others.some(({ uuid, text }) => uuid === lost.uuid && text === lost.text) ||
          toasts.some((toast) => toast !== shown && hasAllLines(toast.message, lost.text));
        if (isOffered) return;
        const texts = [...others, lost];
        offered.set(type, texts);
        shown?.dismiss();
        const places = Object.values(groupBy(texts, 'uuid'));
        const areMany = places.length > 1;
        const title =
          type === PLACE_OF_TEXT_WAS_DELETED
            ? translate('TEXT_CANNOT_BE_SAVED', { name: shorten(texts[0].text, 50) })
            : translate(areMany ? 'DETAILS_VIEW.EDITED_PLACES_REMOVED' : 'DETAILS_VIEW.EDITED_PLACE_REMOVED', { name: lost.displayString });
        const message = areMany ? places.map(withName) : texts.map(({ text }) => text);
        ToastService.create({ type: ToastService.WARNING, title, uniqueKey: type, ...offerToCopy($injector, message.join('\n')) });
      }

      TavrinStore.onWorkerError(async ({ type, name, message, displayString, uuid, count, text }) => {
        await $injector.get('TavrinLanguageService').isReady();
        if (type === PLACE_OF_TEXT_WAS_ARCHIVED || type === PLACE_OF_TEXT_WAS_DELETED) {
          // a new block without a text has nothing to offer
          if (!text) return;
          offerText(type, { uuid, displayString, text });
          return $rootScope.$applyAsync();
        }
        const warnOf = (text: string): ToastOptions => ({
          type: ToastService.WARNING,
          message: translate(`STORE.ERROR_MESSAGES.${text}`, { displayString, count }),
          showOkayButton: true,
        });
        const toasts: Record<string, () => ToastOptions> = {
          [QUOTA_EXCEEDED]: () => ({
            message: translate('STORE.ERROR_MESSAGES.DISC_SPACE_EXCEEDED'),
            showOkayButton: true,
            uniqueKey: 'tavrin-offline-storage-quota-exceeded',
          }),
          [SOCKET_ERROR]: () => ({ title: name, message, showOkayButton: true }),
          [INDEXED_DB_INVALID_STATE]: () => ({
            message: `${translate('STORE.ERROR_MESSAGES.INDEXED_DB_INVALID_STATE')} ${suggestion()}`,
            showReloadButton: true,
            uniqueKey: 'tavrin-indexed-db-invalid-state',
          }),
          [SHARED_WORKER_ALIVE_REQUEST_FAILED]: () => ({
            message: translate('STORE.ERROR_MESSAGES.SHARED_WORKER_ALIVE_REQUEST_FAILED'),
            showReloadButton: true,
            uniqueKey: 'tavrin-sdk-shared-worker-alive-request-failed',
          }),
          [PLACE_WAS_ARCHIVED]: () => warnOf('PLACE_WAS_ARCHIVED'),
          // the title of a deleted entry is no longer known, so one message is enough for several
          [MOVE_WAS_DROPPED]: () =>
            displayString ? warnOf('MOVE_WAS_DROPPED') : { ...warnOf('MOVED_ENTRY_IS_GONE'), uniqueKey: MOVE_WAS_DROPPED },
          [NEWER_VALUES_WERE_KEPT]: () => warnOf('NEWER_VALUES_WERE_KEPT'),
          [USED_ENTRIES_WERE_KEPT]: () => warnOf('USED_ENTRIES_WERE_KEPT'),
          [TEXTS_OF_BOTH_WERE_KEPT]: () => warnOf('TEXTS_OF_BOTH_WERE_KEPT'),
          [ADDED_ENTRIES_ARE_WITHHELD]: () => warnOf('ADDED_ENTRIES_ARE_WITHHELD'),
          [CHANGED_ENTRIES_ARE_WITHHELD]: () => warnOf('CHANGED_ENTRIES_ARE_WITHHELD'),
        };
        const options = toasts[type]?.();
        if (options) ToastService.create({ type: ToastService.ERROR, ...options });
        $rootScope.$applyAsync();
      });
    },
  ),
);
