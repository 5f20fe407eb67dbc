import { noop } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { labelled } from '../../binding/utils/labelled';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import type { TextId } from '../../shared/textIds';
import { shorten } from '../../shared/utils/text';
import type { Question, TavrinConfirmService } from '../contracts';

/** If the texts of the two buttons are longer than this in total, the buttons are stacked. */
const longestTextsSideBySide = 20;

const primary = 'tavrin-button-primary';

module('tavrin.ui').factory(
  'TavrinConfirmService',
  inject(['$q', '$translate', 'TavrinUiDialogService'], ($q, $translate, TavrinUiDialogService): TavrinConfirmService => {
    const text = (id: TextId, values?: object) => $translate.instant(id, values);

    function makeQuestion<Answer>(question: Question) {
      const {
        showOkayButton = true,
        showCancelButton = false,
        showInput = false,
        showSpinner = false,
        okButtonText = '',
        cancelButtonText = '',
      } = question;
      const title$ = question.title$ ?? ObservableValue(question.title);
      const isLong = showCancelButton && (okButtonText + cancelButtonText).length > longestTextsSideBySide;

      const controller = inject(['$scope', '$dialog', '$element'], ($scope, $dialog, $element) => {
        // screen readers read this text after the title
        const textId = `${$dialog.id}-text`;
        $element.closest('.tavrin-ui-dialog').attr('aria-describedby', textId);
        const input$ = ObservableValue(question.inputValue ?? '');
        const { clickOutside, escKeyPress, stateChange, submitButtonClicked, cancelButtonClicked } = $dialog.reasonsToClose;
        $dialog.setCloseHandler(({ reasonToClose, isSubmit, resolve, reject }) => {
          // the user must choose one of the buttons
          if (reasonToClose === clickOutside || reasonToClose === stateChange) return;
          if (reasonToClose === escKeyPress && question.ignoresEscape) return;
          if (isSubmit) resolve(showInput ? input$.getValue() : true);
          else reject();
        });
        expose($scope, {
          question: {
            ...question,
            title$,
            textId,
            text$: question.text$ ?? ObservableValue(question.text),
            input$,
            showOkayButton,
            showCancelButton,
            showInput,
            showSpinner,
            footerClass: `tavrin-ui-confirm-dialog__footer--${isLong ? 'column' : 'row'}`,
            submit: () => $dialog.submit(submitButtonClicked),
            cancel: () => $dialog.cancel(cancelButtonClicked),
          },
        });
      });

      return TavrinUiDialogService.createDialog<Answer>({
        mode: 'alert',
        title: title$.getValue() ?? '',
        templateUrl: '/templates/tavrinUi/tavrin-confirm-service-modal',
        showHeader: false,
        submitOnEnter: true,
        controller,
      });
    }

    const defaults = () => ({
      showCancelButton: true,
      okButtonText: text('BUTTONS.OK'),
      okButtonClass: primary,
      cancelButtonText: text('BUTTONS.CANCEL'),
      cancelButtonClass: primary,
    });

    const confirmDelete = (question: Question) =>
      makeQuestion<true>({
        ...defaults(),
        okButtonText: text('BUTTONS.DELETE'),
        okButtonClass: 'tavrin-button-danger',
        ...question,
        showCancelButton: true,
      }).open();

    /** Returns the title and the text of one of the questions below. */
    const about = (subject: string, values: object, textValues?: object) => ({
      title: text(`CONFIRM_DELETION.${subject}.TITLE` as TextId, values),
      text: text(`CONFIRM_DELETION.${subject}.TEXT` as TextId, { ...values, ...textValues }),
    });

    const service: TavrinConfirmService = {
      getConfirmDialog: (question) => makeQuestion({ ...defaults(), ...question }),
      confirm: (question) => service.getConfirmDialog(question).open(),
      confirmAsBoolean: (question) =>
        service.confirm(question).then(
          () => true,
          () => false,
        ),
      getAlertDialog: (question) => makeQuestion({ ...defaults(), ...question, showCancelButton: false }),
      alert: (question) => service.getAlertDialog(question).open(),
      prompt: (question) =>
        makeQuestion<string>({ ...defaults(), ...question, showInput: true, showOkayButton: true, showCancelButton: true }).open(),
      confirmDelete,

      askToSave() {
        const question = about('UNSAVED_CHANGES', {});
        // while the user decides, a message may open another entry behind the question
        const place = document.activeElement?.closest('.tavrin-ui-dialog')?.getAttribute('aria-label');
        if (place) question.text = labelled(shorten(place, 60), question.text);
        return service.confirm({ ...question, okButtonText: text('BUTTONS.SAVE'), cancelButtonText: text('BUTTONS.DISCARD') }).then(
          () => 'save',
          (reason) => (reason === reasonsToCloseDialog.cancelButtonClicked ? 'discard' : 'stay'),
        );
      },
      confirmDeprecateWorkspace({ name }, { translationValues, otherLists } = {}) {
        const question = about('DEPRECATE_WORKSPACE', { workspace: name }, translationValues);
        const addition = otherLists ? ` ${text('CONFIRM_DELETION.DEPRECATE_WORKSPACE.OTHER_LISTS', { lists: otherLists })}` : '';
        return confirmDelete({ ...question, text: question.text + addition });
      },
      confirmDeleteList: ({ name }) => confirmDelete(about('DELETE_LIST', { list: name })),
      confirmDeprecateList: ({ name }) =>
        confirmDelete({ ...about('DEPRECATE_LIST', { list: name }), okButtonText: text('BUTTONS.DEPRECATE') }),
      confirmDeleteElement: ({ name }) => confirmDelete(about('DELETE_ELEMENT', { element: name })),
      confirmDeprecateElement({ name }, forms) {
        const question = about('DEPRECATE_ELEMENT', { element: name });
        const whole = forms.then((closing) => {
          const names = closing.map((form) => form.name).join(', ');
          return names ? `${question.text} ${text('CONFIRM_DELETION.DEPRECATE_ELEMENT.FORMS', { forms: names })}` : question.text;
        });
        const text$ = ObservableValue.fromPromise(whole, question.text);
        return confirmDelete({ ...question, text$, okButtonText: text('BUTTONS.DEPRECATE') });
      },
      confirmDeprecateListEntries({ entryNamePlural, displayString }) {
        if (displayString !== undefined) {
          return confirmDelete({ ...about('DEPRECATE_ENTRY', { entry: displayString }), okButtonText: text('BUTTONS.DEPRECATE') });
        }
        const title = text('LIST_ENTRIES.DEPRECATE_ENTRIES', { entryName: entryNamePlural });
        return confirmDelete({ title, okButtonText: title, text: text('LIST_ENTRIES.CONFIRM_DEPRECATION', { entryNamePlural }) });
      },

      cancelableSpinner<Result>({ promise, minTime = 0, ...question }: Question & { promise: PromiseLike<Result>; minTime?: number }) {
        const spinner = makeQuestion({
          cancelButtonText: text('BUTTONS.CANCEL'),
          cancelButtonClass: primary,
          ...question,
          showSpinner: true,
          showCancelButton: true,
          showOkayButton: false,
        });
        return $q<Result>((resolve, reject) => {
          let isDone = false;
          const finish = () => {
            isDone = true;
            spinner.submit();
          };
          const work = $q.resolve(promise);
          work.then(finish, finish);
          work.then(resolve, reject);

          setTimeout(() => {
            if (isDone) return;
            // the promise may resolve while the dialog is opening
            const onToggle = ({ isOpen }: { isOpen: boolean }) => isOpen && isDone && spinner.submit();
            // after the user has cancelled, the result does not matter any more
            spinner.open({ onToggle }).then(noop, (reason) => reject(new Error(reason)));
          }, minTime);
        });
      },
    };
    return service;
  }),
);
