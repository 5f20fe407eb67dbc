import { mapValues, upperFirst } from 'lodash-es';
import { translateError } from '../../../binding/translateError';
import { labelled } from '../../../binding/utils/labelled';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import { passwordWasNotKept } from '../../../shared/sdkConstants';
import type { ActionErrorDetails } from '../../contracts';

const { FORBIDDEN, MISSING_PERMISSIONS, PASSWORD_MISMATCH, UNKNOWN_ERROR } = TavrinErrorCodes;

/** What the data SDK cannot name is called by the words of the user's language. */
const namesOfUnnamed: Readonly<Record<string, string>> = {
  displayString: 'LIST_ENTRIES.UNTITLED_ENTRY',
  entryName: 'LIST_ENTRIES.DEFAULT_ENTRY_NAME_SINGULAR',
  entryNamePlural: 'LIST_ENTRIES.DEFAULT_ENTRY_NAME_PLURAL',
};

/** Whether the server will always reject the change, because the user lacks a permission or a password, or has typed a wrong one. */
const isRefusal = (details?: ActionErrorDetails | null) =>
  [FORBIDDEN.code, MISSING_PERMISSIONS.code, passwordWasNotKept.code, PASSWORD_MISMATCH.code].some((code) => code === details?.code);

module('tavrin.sdk')
  .factory(
    'getTranslatedErrorMessage',
    inject(['$translate', 'TavrinStore'], ($translate, TavrinStore) => (details) => {
      const { code, translateId, translateValues, serverSideErrorMessage, actionIsAvailableOffline, ...translation } = details ?? {};
      const nameIfUnnamed = (value: unknown, key: string) =>
        value || (key in namesOfUnnamed ? $translate.instant(namesOfUnnamed[key]) : value);
      const values = translateValues && mapValues(translateValues, nameIfUnnamed);
      const text = translateId ? upperFirst($translate.instant(translateId, values)) : '';
      const sentence = text && !/[.。]$/.test(text) ? `${text}.` : text;

      if (!TavrinStore.isOnline() && actionIsAvailableOffline === false) {
        return `${sentence}\n${$translate.instant('ACTION_FAILED_DIALOG.FEATURE_NOT_AVAILABLE_OFFLINE')}`;
      }
      if (!serverSideErrorMessage || code === UNKNOWN_ERROR.code) return sentence;
      // the server returns the name of the permission in the API, which users do not understand
      if (isRefusal(details) && code !== PASSWORD_MISMATCH.code && !translation.descriptionId)
        return `${sentence}\n${$translate.instant('ACTION_FAILED_DIALOG.FORBIDDEN')}`;
      const { description } = translateError($translate, { ...translation, code, description: serverSideErrorMessage });
      return `${sentence}\n${labelled($translate.instant('ACTION_FAILED_DIALOG.SERVER_ERROR_HEADING'), '').trimEnd()}\n${description}`;
    }),
  )
  .factory(
    'isRefusal',
    inject([], () => isRefusal),
  )
  .factory(
    'discardAction',
    inject(['$translate', 'TavrinStore', 'ToastService'], ($translate, TavrinStore, ToastService) => async (uuid) => {
      const outcome = await TavrinStore.dropAction({ uuid });
      if (outcome !== 'saved' && outcome !== 'unknown') return;
      const text = outcome === 'saved' ? 'ACTION_FAILED_DIALOG.WAS_SAVED' : 'ACTION_FAILED_DIALOG.MAY_BE_SAVED';
      ToastService.create({ type: ToastService.WARNING, message: $translate.instant(text), showOkayButton: true });
    }),
  )
  .factory(
    'ActionFailedDialog',
    inject(
      ['$translate', 'getTranslatedErrorMessage', 'TavrinConfirmService'],
      ($translate, getTranslatedErrorMessage, TavrinConfirmService) => (details, buttons) =>
        TavrinConfirmService.getConfirmDialog({
          title: $translate.instant('ACTION_FAILED_DIALOG.HEADING.AN_ERROR_OCCURRED'),
          text: getTranslatedErrorMessage(details),
          okButtonText: $translate.instant('BUTTONS.RETRY'),
          ...buttons,
        }),
    ),
  );
