import { expose, onScopeEnd } from '../../binding/screen';
import { isForInputMethod } from '../../binding/utils/focus';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import { textTypes } from '../../shared/constants/texts';
import type { TextType } from '../../shared/records';
import { validateParameters } from '../../shared/utils/validateParameters';

const { escKeyPress, clickOutside, stateChange, swipeToDismiss } = reasonsToCloseDialog;

const parameterDescriptions = {
  text: { type: ['string', 'null'], default: '' },
  textType: { type: 'string', default: textTypes.PLAIN },
  defaultTextType: { type: 'string' },
  title: { type: 'string' },
  allowSwitchingTextType: { type: 'boolean', default: true },
  uploadFile: { type: ['function', 'undefined'] },
  addText: { type: ['function', 'undefined'] },
  showButtons: { type: 'boolean', default: true },
  hideHeaderForSingleLinePlainText: { type: 'boolean', default: false },
  dialogClassNames: {
    type: 'array',
    default: ['tavrin-rich-text-dialog', 'tavrin-ui-dialog--extra-large', 'tavrin-ui-dialog--full-height', 'unselectable'],
  },
} as const;

interface Result {
  text: string;
  textType: TextType;
  defaultTextType: TextType;
}

/** Edits a text in its own window. The caller has to save the result. */
lazyModule('tavrin.dialogs').factory(
  'RichTextEditorDialog',
  inject(['tavrinLazyLoad', 'TavrinUiDialogService'], (tavrinLazyLoad, TavrinUiDialogService) => (parameters) => {
    const { title, text, textType, defaultTextType, allowSwitchingTextType, uploadFile, addText, ...look } = validateParameters(
      parameters,
      parameterDescriptions,
    );
    const given: Result = { text: text ?? '', textType, defaultTextType };
    const isOneLine = look.hideHeaderForSingleLinePlainText && textType === textTypes.PLAIN && !given.text.includes('\n');

    const dialog = TavrinUiDialogService.createDialog<Result>({
      title,
      dialogClassNames: look.dialogClassNames,
      showHeader: !isOneLine,
      templateUrl: '/lazy-modules/tavrin.dialogs/rich-text-editor-dialog',
      resolve: { editorModule: () => tavrinLazyLoad.load('tavrin.controls.richTextEditor') },
      controller: inject(['$dialog', '$element', '$scope', 'TavrinConfirmService'], ($dialog, $element, $scope, TavrinConfirmService) => {
        const result = { ...given };
        let isHandedOver = false;
        const isChanged = () => result.text !== given.text || result.textType !== given.textType;

        $dialog.setCloseHandler(async ({ reasonToClose, isSubmit, resolve, reject }) => {
          const handOver = () => {
            isHandedOver = true;
            resolve(result);
          };
          if (reasonToClose === escKeyPress) {
            if (!isChanged()) return reject();
            return TavrinConfirmService.confirmUnsavedChanges().then(
              handOver,
              // if the user closes the question without an answer, the text is kept
              (reason) => reason !== escKeyPress && reject(),
            );
          }
          if (isSubmit || [clickOutside, stateChange, swipeToDismiss].includes(reasonToClose as never)) return handOver();
          return reject();
        });

        /** Without the header there is no button for saving. Shift+Enter still adds a line. */
        function submitOnEnter(event: KeyboardEvent) {
          const isInText = (event.target as Element).matches('textarea, [contenteditable]') && result.textType === textTypes.PLAIN;
          if (event.key !== 'Enter' || event.shiftKey || isForInputMethod(event) || event.repeat || !isInText) return;
          event.preventDefault();
          event.stopPropagation();
          $dialog.submit(reasonsToCloseDialog.submitShortcut);
        }
        if (isOneLine) $element[0].addEventListener('keydown', submitOnEnter, { capture: true });

        const submit = () => $dialog.submit(stateChange);
        addEventListener('beforeunload', submit);
        onScopeEnd($scope, () => removeEventListener('beforeunload', submit));

        expose($scope, {
          allowSwitchingTextType,
          uploadFile,
          showButtons: look.showButtons,
          textApi: {
            getText: () => result.text,
            setText(changed: string) {
              result.text = changed;
            },
            getTextType: () => result.textType,
            setTextType(changed: TextType) {
              result.textType = changed;
            },
            addText: (markdown: string) => isHandedOver && addText?.(markdown),
          },
        });
      }),
    });
    return dialog;
  }),
);
