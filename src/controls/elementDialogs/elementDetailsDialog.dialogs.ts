/*
 * Runs the details dialog of a field on two versions of it: a working copy that the inputs and
 * settings editors change, and the stored field, which follows the store and serves the immediate
 * actions. Whether there is something to save is decided by comparing the copy with a snapshot of
 * the values at opening. The close handler then chooses between saving, asking, discarding and, if
 * the dialog is lost, offering the typed texts to the user. Losing the right to update fields
 * triggers the same offer.
 */
import { cloneDeep, difference, isEqual, omit, pick, uniq } from 'lodash-es';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { expose, followResource, onScopeEnd } from '../../binding/screen';
import { offerLostTexts } from '../../binding/texts/lostTexts';
import { followTyping } from '../../binding/texts/typedTexts';
import { type Injectables, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { finishTypingEvent } from '../../shared/constants/finishTypingEvent';
import type { ListElement } from '../../shared/records';
import { textsIn } from '../../shared/utils/texts/textsIn';
import { formulaReadEvent } from '../elementSettings/formulaEvents';
import { makeElementActions } from './elementActions';
import { saveElement } from './saveElement';

/**
 * Binds the dialog's parameters and returns the injectable controller, so each dialog works on its
 * own field.
 */
const makeController = ({
  list,
  elements,
  element: given,
  entry,
  onlyShowMinimalElementSettings,
}: Parameters<Injectables['ElementDetailsDialog']>[0]) =>
  inject(
    ['$dialog', '$element', '$injector', '$scope', '$timeout', 'AuthenticationService', 'TavrinConfirmService', 'TavrinStore'],
    ($dialog, $element, $injector, $scope, $timeout, AuthenticationService, TavrinConfirmService, TavrinStore) => {
      const listId = list.id;
      const elementcategory = TavrinStore.getEcMap()[given.elementcategory];
      // If a change does not include this field, the field given at opening is used instead, so
      // there is always a value.
      const storedElement$ = followResource(
        $scope,
        TavrinStore.elements({ listId }),
        given,
        (changes) => changes.elements.find(({ uuid }) => uuid === given.uuid) ?? given,
      );

      // A working copy, which the settings editor changes in place.
      const element = cloneDeep(given);
      // The clone is essential: editors change nested settings in place, and a snapshot sharing
      // those objects would change too and never differ.
      const readValues = () => cloneDeep(pick(element, 'name', 'description', 'businessData', 'elementData'));
      let valuesAtOpening = readValues();
      // Editors add missing settings when they start, which does not count as a change by the user.
      void $timeout(() => {
        // The name and description come from the given field, not from the copy, so text typed
        // before this callback runs still counts as a change.
        valuesAtOpening = { ...readValues(), name: given.name, description: given.description };
      });
      // Takes over the formula as the editor has read it, so that a different notation of the same
      // stored formula is not taken for an edit by the user.
      $scope.$on(formulaReadEvent, (_event, formula: string) => {
        valuesAtOpening.elementData.formula = formula;
      });
      const hasChanges = () => !isEqual(readValues(), valuesAtOpening);

      const elementName$ = ObservableValue(element.name);
      const elementDescription$ = ObservableValue(element.description ?? '');
      const showNameError$ = ObservableValue(false);
      const formulaError$ = ObservableValue<string | null>(null);
      onScopeEnd(
        $scope,
        elementName$.onChange((name) => {
          element.name = name;
          if (name) showNameError$.setValue(false);
        }),
        elementDescription$.onChange((description) => {
          // Clearing a description returns to the kind of emptiness it had. If it was 'Old', the
          // result is '', which is a change; if it was null, typing and clearing gives null again,
          // which is none.
          element.description = description || (given.description && '');
        }),
      );

      const canUpdateListElements$ = followRight($scope, TavrinStore, list, 'updateListElements');
      // Starts following right away, so that texts typed from now on can be found later.
      const readTypedTexts = followTyping($element[0]);
      /** Includes labels that were added or renamed, and the one that is being typed. */
      const findUnsavedTexts = () => uniq([...readTypedTexts($element[0]), ...difference(textsIn(readValues()), textsIn(valuesAtOpening))]);
      const offerUnsavedTexts = () => offerLostTexts($injector, storedElement$.getValue().name, findUnsavedTexts());
      onScopeEnd(
        $scope,
        canUpdateListElements$.onChange((may, could) => could && !may && offerUnsavedTexts()),
      );

      // Returns the saved field, or undefined if the name is blank or the save fails. The caller
      // resolves the dialog only with a field.
      async function save(): Promise<ListElement | undefined> {
        if (!element.name?.trim()) {
          showNameError$.setValue(true);
          return undefined;
        }
        const values = readValues();
        // The server refuses settings for the fields that exist in every list.
        const payload = elementcategory.isStatic ? pick(values, 'name', 'description') : values;
        const action = TavrinStore.element({ listId, uuid: given.uuid }).update(payload);
        // The former values come from the field as given at opening, not from the edited copy.
        const { name, description, businessData, elementData } = given;
        return saveElement($injector, {
          action,
          // the fields of a referenced list are large, and are not stored with this field
          formerValues: { name, description, businessData, elementData: omit(elementData, 'childListElements') },
          formulaError$,
          hasNewFormula: values.elementData.formula !== valuesAtOpening.elementData.formula,
        });
      }

      const { clickOutside, escKeyPress, replacedDetailsDialogs } = $dialog.reasonsToClose;
      // Settles the dialog in one of three ways: resolve after a save, reject without one, or
      // neither, which leaves it to the user to continue. A lost dialog comes first, since nothing
      // can be saved or asked then.
      $dialog.setCloseHandler(async ({ isLost, isSubmit, reasonToClose, resolve, reject, rejectWithoutQuestion }) => {
        if (isLost) {
          offerUnsavedTexts();
          return rejectWithoutQuestion();
        }
        // These are ways of leaving without choosing to save or cancel, so the user is asked if
        // there are changes. A missing reason is not in the list and counts as none of them.
        const isLeft = [clickOutside, escKeyPress, replacedDetailsDialogs].includes(reasonToClose!);
        // Must precede hasChanges, so that text still held by an input is handed over and included
        // in the comparison.
        if (isSubmit || isLeft) $scope.$broadcast(finishTypingEvent);
        // A plain cancel rejects here without a question, even with changes. The right must be
        // exactly false to block saving; while it is still unknown, the attempt goes ahead.
        if (canUpdateListElements$.getValue() === false || !hasChanges() || !(isSubmit || isLeft)) return reject();
        // Submitting skips the question. After 'discard' the changes are dropped, after 'stay'
        // nothing is settled, and any other answer continues to the save.
        if (isLeft) {
          const answer = await TavrinConfirmService.askToSave();
          if (answer === 'discard') return reject();
          if (answer === 'stay') return;
        }
        const saved = await save();
        if (saved) resolve(saved);
      });

      const isSettingsInfoVisible$ = ObservableValue(
        !AuthenticationService.isGuest() && AuthenticationService.getUserSettings().listElementSettingsInfoDismissed !== true,
      );

      // The template gets both versions: element for the editors, and storedElement$ for what is
      // actually stored. The actions use the latter.
      expose($scope, {
        list,
        elements,
        element,
        elementcategory,
        storedElement$,
        elementName$,
        elementDescription$,
        showNameError$,
        formulaError$,
        isSettingsInfoVisible$,
        list$: ObservableValue(list),
        onlyShowMinimalElementSettings: onlyShowMinimalElementSettings === true,
        elementCategoryIconClassNames: $injector.get('CollectionService').getIconClassNamesForListElement(given),
        actions: makeElementActions({ $injector, scope: $scope, list, elements, element$: storedElement$, entry }),
        canUpdateListElements$,
        dismissSettingsInfo() {
          isSettingsInfoVisible$.setValue(false);
          return AuthenticationService.updateUserSettings({ listElementSettingsInfoDismissed: true });
        },
        // Closes the dialog after a migration, because the copy and its category still describe
        // the former field. With unsaved changes it stays open, so that they are not dropped.
        onMigrated() {
          if (!hasChanges()) $dialog.cancel();
        },
      });
    },
  );

/**
 * Edits the name, description and settings of a field, which are saved together when the dialog closes. Also offers the actions for
 * the field.
 */
lazyModule('tavrin.dialogs').factory(
  'ElementDetailsDialog',
  inject(
    ['TavrinUiDialogService', 'tavrinLazyLoad'],
    (TavrinUiDialogService, tavrinLazyLoad) => (parameters) =>
      TavrinUiDialogService.createDialog<ListElement>({
        listId: parameters.list.id,
        about: { listId: parameters.list.id, fieldUuid: parameters.element.uuid },
        title: parameters.element.name,
        templateUrl: '/lazy-modules/tavrin.dialogs/element-details-dialog',
        dialogClassNames: ['tavrin-ui-dialog--medium'],
        isForm: true,
        resolve: { settings: () => tavrinLazyLoad.load('tavrin.controls.settings') },
        controller: makeController(parameters),
      }),
  ),
);
