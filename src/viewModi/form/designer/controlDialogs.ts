/*
 * Builds the dialogs in which a question of a form page is created, edited or deleted. The create
 * dialog settles the type and then opens the edit dialog as a wizard step, whose result closes
 * both. The edit dialog keeps the question in `control$`, and choosing another type or field
 * replaces that value through `bindControl`. On closing, the field is saved before the dialog
 * resolves. Both dialogs use the same `draftKey`, so that an interrupted question can be
 * continued.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { ignoreCancel } from '../../../binding/ignoreCancel';
import { ObservableValue } from '../../../binding/observableValue';
import { expose } from '../../../binding/screen';
import { readValueDraft } from '../../../binding/texts/valueDraft';
import type { ControlElement, FormControl, FormControlDefinition, FormPage } from '../../../forms/contracts';
import { type Injector, inject } from '../../../framework/injectables';
import { finishTypingEvent } from '../../../shared/constants/finishTypingEvent';
import type { List, ListElement } from '../../../shared/records';
import type { TextKey } from '../../../shared/utils/texts/textPlace';
import { bindControl, saveElementOfControl } from './controlElement';
import { keepDialogDraft } from './dialogDraft';

interface ControlDialogInput {
  /** The page as it was when the dialog opened. */
  page: FormPage;
  list$: ReadOnlyObservableValue<List>;
  /**
   * Read anew whenever choices are built, so fields added while the dialog is open can appear,
   * whereas `page` stays as it was.
   */
  listElements$: ReadOnlyObservableValue<ListElement[]>;
  /** Users without this right can only add questions for existing fields. */
  mayCreateElements: boolean;
  /** Names the question for its draft. */
  draftKey: TextKey;
}

interface EditInput extends ControlDialogInput {
  /**
   * The value that the dialog starts with. It may come from a draft, as in the wizard below, and
   * so differ from `former`. Its `key` must match the one on the page, since the question's own
   * field is recognised by it.
   */
  control: FormControl;
  /** The question as it was when the edit began. Absent for a new one. */
  former?: FormControl;
}

/** Returns the field that a new question of this type fills unless it gets a field of its own: the first one not yet used on the page. */
const findFreeElement = ($injector: Injector, { page, listElements$ }: ControlDialogInput, type: string, exceptKey?: string) => {
  const elementcategory = $injector.get('FormService').getControlDefinition(type)?.elementcategory;
  // Without `exceptKey`, a question would block its own field. If question A asks for field 7 and
  // B for field 9, then with the key of A field 7 counts as free, but 9 does not.
  const isAskedFor = (id: number) => page.controls.some(({ key, elementId }) => key !== exceptKey && elementId === id);
  return listElements$.getValue().find((element) => element.elementcategory === elementcategory && !isAskedFor(element.id));
};

/**
 * Offers a type if the user may create a field for it, if it takes no input, or if an unused field
 * fits. Otherwise the question would have no field to fill.
 */
const canOffer = ($injector: Injector, input: ControlDialogInput, type: string) =>
  input.mayCreateElements ||
  !$injector.get('FormService').isInputControlType(type) ||
  findFreeElement($injector, input, type) !== undefined;

/**
 * Passed on by `deleteControl` and recognised by the close handler, which then skips the validity
 * check, saves no field and resolves with null.
 */
const deletedReason = 'CONTROL_DELETED';
const medium = ['tavrin-ui-dialog--medium'];

/** Resolves with the edited control once its field is saved, or with null if the control was deleted. Does not save the view. */
export function EditFormControlDialog($injector: Injector, input: EditInput) {
  const { page, control, former = control, list$, listElements$, mayCreateElements, draftKey } = input;
  // Has to look at `input.former`, because the default above has already filled in `former`.
  const isNewControl = !input.former;
  const FormService = $injector.get('FormService');
  const translate = $injector.get('$translate').instant;
  // A type without a definition gets a general name, so that the dialog can still open for it.
  const nameOfType = (type: string) => translate(FormService.getControlDefinition(type)?.translateId ?? 'FORMS.UNKNOWN_CONTROL_TYPE');
  const categoryOfType = (type: string) => FormService.getControlDefinition(type)?.elementcategory;

  // Builds a choice in memory that stands for a field yet to be created; nothing is stored here.
  // Returns null if the type has no field category or the user lacks the right.
  function getCreateNewOption(type: string): ControlElement | null {
    const elementcategory = categoryOfType(type);
    const name = translate('STORE.ACTIONS.CREATE_LIST_ELEMENT');
    return elementcategory && mayCreateElements
      ? ({ createNew: true, uuid: 'new', listId: list$.getValue().id, name, elementcategory, elementData: {} } as ControlElement)
      : null;
  }

  // A new field takes precedence over an existing one. Users who may not create fields get the
  // first free one, or undefined if none is left.
  const getFirstElement = (type: string) => getCreateNewOption(type) ?? findFreeElement($injector, input, type, control.key);

  return $injector.get('TavrinUiDialogService').createDialog<FormControl | null>({
    listId: list$.getValue().id,
    title: nameOfType(control.type),
    keepsTexts: true,
    isForm: true,
    dialogClassNames: control.type === 'textOutput' ? medium : ['tavrin-ui-dialog--small'],
    templateUrl: '/lazy-modules/tavrin.viewModi.form.designer/edit-control-dialog',
    controller: inject(
      ['$dialog', '$element', '$scope', 'CollectionService', 'TavrinConfirmService', 'tavrinLazyLoad'],
      ($dialog, $element, $scope, CollectionService, TavrinConfirmService, { makeDialog }) => {
        const SelectDialog = makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');
        // A new question is bound to a field at once. One that already has a field, such as a
        // continued draft, keeps it, so the earlier choice is not overwritten.
        const started = isNewControl && !control.element ? bindControl(control, getFirstElement(control.type)) : control;
        const control$ = ObservableValue(started);
        const draft = keepDialogDraft({
          $injector,
          scope: $scope,
          element: $element,
          getName: () => former.title || nameOfType(control.type),
          key: draftKey,
          former: input.former ?? started,
          value$: control$,
        });
        // For a new question, errors stay hidden until the close handler finds invalid settings.
        // An existing question shows them from the start.
        const showControlSettingErrors$ = ObservableValue(!isNewControl);
        // This controller only reads the value. The scope receives the observable itself, so that
        // the settings can write to it.
        const formControlSettingsAreValid$ = ObservableValue(true);
        // Determined once, from the page as it was on opening. Null means that the question may be
        // deleted.
        const deletionDisabledReason = FormService.isControlUsedInConditionalLogic({ page, control })
          ? translate('CONTROL_IS_USED_IN_CONDITIONAL_LOGIC')
          : null;

        $dialog.setCloseHandler(async (request) => {
          const { reasonToClose, isCancel, resolve } = request;
          if (reasonToClose === $dialog.reasonsToClose.clickOutside) return;
          // Must come before `control$` is read for saving: listeners run synchronously, so inputs
          // can still hand over text that is being typed.
          $scope.$broadcast(finishTypingEvent);
          // If `draft.cancel` lets the closing go on, the rest treats it like a submit, including
          // the check and the saving.
          if (isCancel && !(await draft.cancel(request))) return;
          // Returning without `resolve` keeps the dialog open, now with its errors visible. A
          // deletion passes even if the settings are invalid.
          if (reasonToClose !== deletedReason && !formControlSettingsAreValid$.getValue()) return showControlSettingErrors$.setValue(true);
          const saved =
            reasonToClose === deletedReason
              ? null
              : await saveElementOfControl($injector, control$.getValue(), former, listElements$.getValue());
          // Reached only after the field is saved. If saving fails, the draft is not ended and the
          // dialog does not resolve.
          draft.end();
          resolve(saved);
        });

        expose($scope, {
          control$,
          isNewControl,
          showControlSettingErrors$,
          formControlSettingsAreValid$,
          deletionDisabledReason,
          nameOfType,
          isInputControlType: FormService.isInputControlType,
          getTypeSelectionDialog: () =>
            SelectDialog({
              titleTranslateId: 'CHOOSE_CONTROL_TYPE',
              options: FormService.getControlDefinitions().filter(({ type }) => canOffer($injector, input, type)),
              key: 'type',
              displayKey: 'translateId',
              translateOptions: true,
              getIconClassNamesForOption: ({ iconClassNames }) => iconClassNames,
              initialOption: FormService.getControlDefinition(control$.getValue().type),
            }),
          // Starts from a fresh prototype, so the settings of the former type are dropped. The
          // `key` is carried over, because the page identifies the question by it. Choosing the
          // current type again returns early and keeps the settings.
          setType({ type }: FormControlDefinition) {
            const { key, element, type: formerType } = control$.getValue();
            if (type === formerType) return;
            // The field survives a change between types of the same category; otherwise the
            // question gets the first field suitable for the new type.
            const fits = element && element.elementcategory === categoryOfType(type);
            control$.setValue(bindControl({ ...FormService.buildControlPrototype(type), key }, fits ? element : getFirstElement(type)));
          },
          getListElementSelectionDialog() {
            const { type, element } = control$.getValue();
            // If no field can be created, the empty array that replaces the option below
            // disappears in `flat`.
            const fitting = listElements$.getValue().filter(({ elementcategory }) => elementcategory === categoryOfType(type));
            return SelectDialog<ControlElement>({
              titleTranslateId: 'FORMS.FIELD',
              options: [...fitting, getCreateNewOption(type) ?? []].flat(),
              key: 'uuid',
              displayKey: 'name',
              initialOption: element,
              getIconClassNamesForOption: (option) =>
                option.createNew ? 'tvi tvi-add' : CollectionService.getIconClassNamesForListElement(option),
              // Fields used by other questions stay visible but cannot be chosen. The option for a
              // new field is exempt: it has no `id`, and would match any question without an
              // `elementId`.
              isOptionDisabled: ({ id, createNew }) =>
                !createNew && page.controls.some(({ key, elementId }) => key !== control.key && elementId === id),
            });
          },
          // A field to be created has the uuid "new" each time, so choosing that option twice
          // counts as the same field.
          setElement(element: ControlElement) {
            // selecting the same field again keeps the changes made in the settings
            if (element.uuid !== control$.getValue().element?.uuid) control$.setValue(bindControl(control$.getValue(), element));
          },
          // Closes the dialog with null as its result. Taking the question off the page is left to
          // the caller.
          async deleteControl() {
            if (deletionDisabledReason) return;
            const question = { title: nameOfType(control$.getValue().type), text: translate('DELETE_FORM_CONTROL_CONFIRMATION') };
            if (await ignoreCancel(TavrinConfirmService.confirmDelete(question))) $dialog.submit(deletedReason);
          },
        });
      },
    ),
  });
}

/** A wizard that asks for the type first and then for the settings. Resolves with the new control. */
export function CreateFormControlDialog($injector: Injector, input: ControlDialogInput) {
  return $injector.get('TavrinUiDialogService').createDialog<FormControl | null>({
    listId: input.list$.getValue().id,
    title: $injector.get('$translate').instant('CHOOSE_CONTROL_TYPE'),
    dialogClassNames: medium,
    templateUrl: '/lazy-modules/tavrin.viewModi.form.designer/create-control-dialog',
    controller: inject(['$dialog', '$scope', 'FormService'], ($dialog, $scope, FormService) => {
      const definitions = FormService.getControlDefinitions().filter(
        ({ hiddenInCreateFormDialog, type }) => !hiddenInCreateFormDialog && canOffer($injector, input, type),
      );
      const selectedType$ = ObservableValue(definitions[0].type);
      // True while the edit step is open. The close handler then neither opens a second step nor
      // reacts to a click outside.
      let isEditing = false;

      async function openEditStep() {
        isEditing = true;
        const { value: control } = readValueDraft($injector, input.draftKey, FormService.buildControlPrototype(selectedType$.getValue()));
        // The input has no `former`, so the edit dialog treats the question as new.
        const step = EditFormControlDialog($injector, { ...input, control });
        // a result of the wizard step also closes this dialog; cancelling the step returns to it
        await ignoreCancel(step.open({ containerKey: $dialog.containerKey, isWizard: true, dialogClassNames: medium }));
        // After a cancelled step, this lets the next submit open a step again.
        isEditing = false;
      }

      // continue with a question that was being written when the page ended
      if ($injector.get('TextDrafts').get(input.draftKey)) setTimeout(openEditStep);

      // A submit opens the step instead of closing, and does nothing if one is open. Other
      // requests reject, except a click outside during the step. The handler itself never
      // resolves; the result comes from the step.
      $dialog.setCloseHandler(({ reasonToClose, isSubmit, reject }) => {
        // not awaited: a running close handler would block the step as well
        if (isSubmit && !isEditing) void openEditStep();
        else if (!isSubmit && !(isEditing && reasonToClose === $dialog.reasonsToClose.clickOutside)) reject();
      });

      expose($scope, {
        definitions,
        selectedType$,
        // The type must be set before the submit, because the step that follows reads it from
        // `selectedType$`.
        choose(type: string) {
          selectedType$.setValue(type);
          $dialog.submit();
        },
      });
    }),
  });
}
