/*
 * Builds the dialog that creates a field in a list. The selected type determines a draft field,
 * which is regenerated when the type changes, while the name and description have observables of
 * their own that write into the current draft. Closing the dialog with a submit validates the
 * draft, turns it into a create action and hands that to saveElement; the dialog resolves with the
 * created field. The settings module is loaded through the dialog's resolve.
 */
import { kebabCase } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { finishTypingEvent } from '../../shared/constants/finishTypingEvent';
import type { ListElement } from '../../shared/records';
import { validateParameters } from '../../shared/utils/validateParameters';
import { aggregationTypeKey, allCategories, type ElementType, getElementTypes } from './elementTypes';
import { saveElement } from './saveElement';

lazyModule('tavrin.dialogs').factory(
  'CreateListElementDialog',
  inject(
    ['$translate', 'TavrinStore', 'TavrinUiDialogService', 'tavrinLazyLoad'],
    ($translate, TavrinStore, TavrinUiDialogService, tavrinLazyLoad) => (parameters) => {
      const ecMap = TavrinStore.getEcMap();
      const { list, elements, selectableElementcategories, initialElementcategoryName } = validateParameters(parameters, {
        list: { type: 'object' },
        elements: { type: 'array' },
        selectableElementcategories: { type: 'array', default: allCategories(ecMap) },
        initialElementcategoryName: { type: 'string', default: 'Textfield' },
      });
      // Fails before a dialog is created, since the initial type is chosen from the offered
      // categories. A caller that narrows them must therefore also pass an initial name if
      // 'Textfield' is not included.
      if (!selectableElementcategories.some(({ name }) => name === initialElementcategoryName)) {
        throw new Error(`${initialElementcategoryName} is not among the categories that are offered.`);
      }

      return TavrinUiDialogService.createDialog<ListElement>({
        listId: list.id,
        about: { listId: list.id, permission: 'createListElements' },
        title: $translate.instant('CREATE_ELEMENT_DIALOG.TITLE'),
        templateUrl: '/lazy-modules/tavrin.dialogs/create-list-element-dialog',
        dialogClassNames: ['tavrin-ui-dialog--medium'],
        resolve: { settings: inject([], () => tavrinLazyLoad.load('tavrin.controls.settings')) },
        controller: inject(
          ['$dialog', '$injector', '$scope', 'appConfig', 'AuthenticationService', 'CollectionService', 'ListElementGenerator', '$timeout'],
          ($dialog, $injector, $scope, appConfig, AuthenticationService, CollectionService, ListElementGenerator, $timeout) => {
            const selectableElementTypes$ = ObservableValue(
              getElementTypes({
                categories: selectableElementcategories,
                elements,
                // The icon service expects a field, so the category id is wrapped in an object
                // that has just the property needed here.
                getIcon: ({ id }) => CollectionService.getIconClassNamesForListElement({ elementcategory: id }),
              }),
            );
            const types = selectableElementTypes$.getValue();
            // Type keys are compared in kebab case, so 'Textfield' looks for 'textfield'. If no
            // key matches, the first type is selected.
            const selectedElementType$ = ObservableValue<ElementType>(
              types.find(({ key }) => key === kebabCase(initialElementcategoryName)) ?? types[0],
            );

            // Reads the selected type at the time of the call. Passing the previous draft carries
            // over its uuid, name and description, so a change of type continues the same field;
            // its settings are not passed on, as they belonged to the former type.
            const makeElement = (previous?: ListElement) =>
              ListElementGenerator.createListElementFor({
                elementcategory: selectedElementType$.getValue().elementcategory,
                listElements: elements,
                listId: list.id,
                listElementUuid: previous?.uuid,
                name: previous?.name,
                description: previous?.description,
              }) as ListElement;
            const element$ = ObservableValue<ListElement>(makeElement());
            // The input starts with the name that the generator gave the draft, not with an empty
            // text.
            const elementName$ = ObservableValue<string>(element$.getValue().name);
            const elementDescription$ = ObservableValue<string>('');
            const showNameError$ = ObservableValue<boolean>(false);
            const formulaError$ = ObservableValue<string | null>(null);

            // The draft is changed in place, so element$ does not announce a new value for each
            // typed character. An empty name leaves the error as it is; only a non-empty one
            // clears it.
            elementName$.onChange((name) => {
              element$.getValue().name = name;
              if (name) showNameError$.setValue(false);
            });
            elementDescription$.onChange((description) => {
              element$.getValue().description = description;
            });
            // Remembers the last generated name, to tell it apart from one typed by the user. If
            // the proposal is 'Text' and the input holds 'Budget', the name no longer counts as
            // proposed.
            let proposedName = elementName$.getValue();
            const isNameProposed = () => elementName$.getValue() === proposedName;
            // The order matters: whether the name was proposed must be read before the draft and
            // the input are replaced. The proposal only moves along if the user had kept it, so a
            // typed name is never mistaken for a proposal later. The formula error is cleared
            // because it concerned the former type.
            selectedElementType$.onChange(() => {
              const wasProposed = isNameProposed();
              formulaError$.setValue(null);
              element$.setValue(makeElement(element$.getValue()));
              if (wasProposed) proposedName = element$.getValue().name;
              elementName$.setValue(element$.getValue().name);
            });

            // A setting that was never stored is not true, so the information is shown until it is
            // dismissed.
            const isSettingsInfoVisible$ = ObservableValue<boolean>(
              !AuthenticationService.isGuest() && AuthenticationService.getUserSettings().listElementSettingsInfoDismissed !== true,
            );

            // Only a successful save resolves the dialog. A missing name or a failed save returns
            // without resolving or rejecting, so the attempt to close is left unsettled and the
            // user can correct the draft.
            $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
              if (isCancel) return reject(reasonToClose);
              // Sent before the draft is read, so that inputs which still hold typed text can hand
              // it over first.
              $scope.$broadcast(finishTypingEvent);
              const { uuid, name, description, businessData, elementData } = element$.getValue();
              // A name of spaces alone is refused, but a valid name is sent as typed, without
              // trimming.
              if (!name?.trim()) return showNameError$.setValue(true);
              const { elementcategory } = selectedElementType$.getValue();
              const payload = {
                uuid,
                elementcategory: elementcategory.id,
                name,
                description: description ?? '',
                businessData,
                elementData,
              };
              // This only prepares the action; saveElement receives it together with the
              // observable for formula errors.
              const action = TavrinStore.elements({ listId: list.id }).create(payload);
              // The field did not exist before, so any formula in it counts as new.
              const created = await saveElement($injector, { action, formulaError$, hasNewFormula: Boolean(elementData.formula) });
              if (created) resolve(created);
            });

            const getExplanationForElementType = ({ explanationTranslateId }: ElementType) => $translate.instant(explanationTranslateId);
            const getIconClassNamesForElementType = ({ iconClassNames }: ElementType) => iconClassNames;

            expose($scope, {
              list,
              elements,
              elementcategories: selectableElementcategories,
              ecMap,
              appConfig,
              selectableElementTypes$,
              selectedElementType$,
              element$,
              elementName$,
              elementDescription$,
              showNameError$,
              formulaError$,
              isSettingsInfoVisible$,
              getExplanationForElementType,
              getIconClassNamesForElementType,
              /** An aggregation is a formula with its own editor. */
              editorName$: computed($scope, [selectedElementType$], ({ key }) =>
                key === aggregationTypeKey ? 'kelbro-ui-aggregation-settings' : null,
              ),
              /**
               * Selects the suggested name, so that typing replaces it. On touch devices the caret is only set after the input has
               * received the focus.
               */
              selectProposedName() {
                // The check runs inside the timeout, so text typed in the meantime is not
                // selected. The focused element may not be an input, hence the optional call. The
                // last argument of $timeout skips a digest, as no scope value changes.
                const select = () => isNameProposed() && (document.activeElement as HTMLInputElement).select?.();
                $timeout(select, 0, false);
              },
              // Hides the information at once, without waiting for the setting to be stored.
              dismissSettingsInfo() {
                isSettingsInfoVisible$.setValue(false);
                void AuthenticationService.updateUserSettings({ listElementSettingsInfoDismissed: true });
              },
              // A new dialog is made for each call, so that its initial option is the type
              // selected at that moment.
              getTypeDialog: () =>
                tavrinLazyLoad.makeDialog(
                  'tavrin.dialogs',
                  'TavrinUiSelectDialog',
                )({
                  titleTranslateId: 'CREATE_ELEMENT_DIALOG.TYPE',
                  key: 'key',
                  displayKey: 'translateId',
                  translateOptions: true,
                  options: types,
                  initialOption: selectedElementType$.getValue(),
                  getIconClassNamesForOption: getIconClassNamesForElementType,
                  getSubTitleForOption: getExplanationForElementType,
                }),
              // Null stands for no choice and keeps the current type. A type goes through
              // selectedElementType$, whose change handler rebuilds the draft.
              selectType: (type: ElementType | null) => type && selectedElementType$.setValue(type),
            });
          },
        ),
      });
    },
  ),
);
