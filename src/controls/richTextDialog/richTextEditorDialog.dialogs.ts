import { expose } from '../../binding/screen';
import { connectTextApi } from '../../binding/utils/textApi';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { TextValue } from '../../ui/contracts';
import type { LateText } from '../contracts';

const { cancelButtonClicked, escKeyPress, clickOutside, stateChange, swipeToDismiss } = reasonsToCloseDialog;

const parameterDescriptions = {
  defaultTextType: { type: 'string' },
  title: { type: 'string' },
  about: { type: ['object', 'undefined'] },
  startEdit: { type: 'function' },
  reopen: { type: ['function', 'undefined'] },
  allowSwitchingTextType: { type: 'boolean', default: true },
  uploadFile: { type: ['function', 'undefined'] },
  addText: { type: ['function', 'undefined'] },
  showButtons: { type: 'boolean', default: true },
  dialogClassNames: {
    type: 'array',
    default: ['tavrin-rich-text-dialog', 'tavrin-ui-dialog--extra-large', 'tavrin-ui-dialog--full-height', 'unselectable'],
  },
} as const;

interface Result extends TextValue {
  defaultTextType: TextValue['textType'];
}

/** Edits a text in its own window. */
lazyModule('tavrin.dialogs').factory(
  'RichTextEditorDialog',
  inject(['tavrinLazyLoad', 'TavrinUiDialogService'], (tavrinLazyLoad, TavrinUiDialogService) => (parameters) => {
    const { title, about, startEdit, reopen, defaultTextType, allowSwitchingTextType, uploadFile, addText, ...look } = validateParameters(
      parameters,
      parameterDescriptions,
    );

    const dialog = TavrinUiDialogService.createDialog<Result>({
      about,
      keepsTexts: true,
      title,
      dialogClassNames: look.dialogClassNames,
      templateUrl: '/lazy-modules/tavrin.dialogs/rich-text-editor-dialog',
      resolve: { editorModule: () => tavrinLazyLoad.load('tavrin.controls.richTextEditor') },
      controller: inject(
        ['$dialog', '$element', '$scope', '$translate', 'TavrinConfirmService', 'TextEditing', 'ToastService'],
        ($dialog, $element, $scope, $translate, TavrinConfirmService, TextEditing, ToastService) => {
          const { textApi, showMerged } = connectTextApi({
            getText: () => edit.getText(),
            setText: (change) => edit.setText(change),
            getEdit: () => edit,
          });
          const edit = startEdit($scope, showMerged);
          let isHandedOver = false;

          /** Phones have no key for it, and "Cancel" is quickly hit by mistake. */
          function offerUndo(undo: () => void) {
            const toast = ToastService.create({
              message: $translate.instant('TEXT_DISCARDED'),
              uniqueKey: 'text-discarded',
              showCustomButton: true,
              customButtonText: $translate.instant('RICH_TEXT_EDITOR.BUTTON_BAR.UNDO'),
              onCustomButtonClicked() {
                toast.dismiss();
                undo();
              },
              timeout: 10_000,
            });
          }

          $dialog.setCloseHandler(async ({ reasonToClose, isSubmit, resolve, reject }) => {
            const handOver = async () => {
              // the question gives the focus back to the text, and not to the button, so that the user can go on writing
              if (edit.hasConflict()) $element[0].querySelector<HTMLElement>('[contenteditable="true"]')?.focus();
              if (!(await edit.end())) return;
              isHandedOver = true;
              resolve({ ...edit.getText(), defaultTextType });
            };
            const discard = () => {
              const draft = reopen && edit.isChanged() ? { ...edit.getText(), former: edit.getFormer() } : undefined;
              edit.discard();
              reject();
              if (!draft) return;
              const undo = () => reopen?.(draft);
              TextEditing.onUndo(undo);
              if (reasonToClose === cancelButtonClicked) offerUndo(undo);
            };
            if (reasonToClose === escKeyPress) {
              if (!edit.isChanged()) return discard();
              const answer = await TavrinConfirmService.askToSave();
              if (answer === 'save') return handOver();
              return answer === 'discard' && discard();
            }
            if (isSubmit || [clickOutside, stateChange, swipeToDismiss].includes(reasonToClose as never)) return handOver();
            return discard();
          });

          expose($scope, {
            allowSwitchingTextType,
            uploadFile,
            showButtons: look.showButtons,
            textApi: {
              ...textApi,
              addText: (late: LateText) => isHandedOver && addText?.(late),
            },
          });
        },
      ),
    });
    return dialog;
  }),
);
