import { union } from 'lodash-es';
import { offerLostTexts } from '../../binding/texts/lostTexts';
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';
import { tavrinSDKConstants } from '../../shared/sdkConstants';
import type { ToastOptions } from '../../ui/contracts';
import { makeKeptEntriesCounter } from './keptEntries';

const {
  QUOTA_EXCEEDED,
  SOCKET_ERROR,
  INDEXED_DB_INVALID_STATE,
  SHARED_WORKER_ALIVE_REQUEST_FAILED,
  PLACE_WAS_ARCHIVED,
  MOVE_WAS_DROPPED,
  PLACE_OF_TEXT_WAS_ARCHIVED,
  TEXT_WAS_SAVED_WHERE_MOVED,
  NEWER_VALUES_WERE_KEPT,
  USED_ENTRIES_WERE_KEPT,
  TEXTS_OF_BOTH_WERE_KEPT,
  ADDED_ENTRIES_ARE_WITHHELD,
  CHANGED_ENTRIES_ARE_WITHHELD,
  CHANGES_WAIT_FOR_IP_ADDRESS,
  ENTRY_OF_CHANGE_IS_GONE,
} = tavrinSDKConstants.workerErrors;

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

      const countKeptEntries = makeKeptEntriesCounter(ToastService);
      TavrinStore.onWorkerError(async ({ type, name, message, displayString, uuid, count, uuids, text, moved }) => {
        await $injector.get('TavrinLanguageService').isReady();
        const isInArchive = type === PLACE_OF_TEXT_WAS_ARCHIVED;
        const isShown = isInArchive && uuid && $rootScope.$emit('tavrin-text-saved-in-archive', uuid).defaultPrevented;
        if (text && !isShown) offerLostTexts($injector, displayString ?? '', text, uuid, isInArchive);
        const warnOf = (text: string, amount = count): ToastOptions => ({
          type: ToastService.WARNING,
          message: translate(`STORE.ERROR_MESSAGES.${text}`, { displayString, count: amount }),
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
          [TEXT_WAS_SAVED_WHERE_MOVED]: () => ({
            type: ToastService.WARNING,
            message: translate('STORE.ERROR_MESSAGES.TEXT_WAS_SAVED_WHERE_MOVED', { displayString, listName: moved?.listName }),
            uniqueKey: `${TEXT_WAS_SAVED_WHERE_MOVED}-${moved?.entryAllId}`,
            showCustomButton: true,
            customButtonText: translate('BUTTONS.OPEN'),
            onCustomButtonClicked: (_event, toast) => {
              toast.dismiss();
              if (moved) void $injector.get('TavrinUrlService').goToEntryState({ ...moved, includeView: false });
            },
          }),
          [NEWER_VALUES_WERE_KEPT]: () => warnOf('NEWER_VALUES_WERE_KEPT'),
          [USED_ENTRIES_WERE_KEPT]() {
            const { uniqueKey, total } = countKeptEntries(displayString, uuids);
            return { ...warnOf('USED_ENTRIES_WERE_KEPT', total), uniqueKey };
          },
          [TEXTS_OF_BOTH_WERE_KEPT]: () => warnOf('TEXTS_OF_BOTH_WERE_KEPT'),
          [ADDED_ENTRIES_ARE_WITHHELD]: () => warnOf('ADDED_ENTRIES_ARE_WITHHELD'),
          [CHANGED_ENTRIES_ARE_WITHHELD]: () => warnOf('CHANGED_ENTRIES_ARE_WITHHELD'),
          [CHANGES_WAIT_FOR_IP_ADDRESS]: () => ({ ...warnOf('CHANGES_WAIT_FOR_IP_ADDRESS'), uniqueKey: CHANGES_WAIT_FOR_IP_ADDRESS }),
          // one message for all changes of a day without a connection
          [ENTRY_OF_CHANGE_IS_GONE]() {
            const shown = ToastService.toasts$.getValue().find(({ uniqueKey }) => uniqueKey === ENTRY_OF_CHANGE_IS_GONE);
            const names = union(shown?.message?.split('\n'), displayString ? [displayString] : []);
            shown?.dismiss();
            const { message: title, ...options } = warnOf('ENTRY_OF_CHANGE_IS_GONE');
            return { ...options, title, message: names.join('\n'), uniqueKey: ENTRY_OF_CHANGE_IS_GONE };
          },
        };
        const options = toasts[type]?.();
        if (options) ToastService.create({ type: ToastService.ERROR, ...options });
        $rootScope.$applyAsync();
      });
    },
  ),
);
