/*
 * Converts a field by creating a new field of another type from it, and removes the old one if the
 * user asks for that. Choosing a type rebuilds `copy$` with that type's defaults, and the settings
 * shown in the dialog work on this copy and on `migrationParameters`. On submit, the close handler
 * checks the name, asks about values that would be lost, dispatches the conversion and then the
 * optional removal. This order matters: the old field must not go before the new one exists.
 */
import { cloneDeep, map } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { availableMigrations } from '../../shared/constants/lists';
import type { ElementCategory, ListElement } from '../../shared/records';
import { path } from '../../shared/urls';
import { getQuotationMarks } from '../../shared/utils/quotationMarks';
import { shorten } from '../../shared/utils/text';
import { validateParameters } from '../../shared/utils/validateParameters';
import { loadFormsAskingFor } from '../archiveField';
import { allCategories } from './elementTypes';

/** The values that a conversion would lose. */
interface ConversionMisfits {
  total: number;
  /**
   * With zero the conversion goes ahead without a question.
   */
  count: number;
  /**
   * Can be shorter than `count`, in which case the question ends the list with an ellipsis.
   */
  examples: string[];
  /** Without any, the server refuses the conversion. An entry can have both, such as two names of which one is known. */
  hasFittingValues: boolean;
}

lazyModule('tavrin.dialogs').factory(
  'MigrateListElementDialog',
  inject(['$translate', 'TavrinUiDialogService', 'tavrinLazyLoad'], ($translate, TavrinUiDialogService, tavrinLazyLoad) => (parameters) => {
    const { list, listElement, listElements, elementCategory } = validateParameters(parameters, {
      list: { type: 'object' },
      listElement: { type: 'object' },
      listElements: { type: 'array' },
      elementCategory: { type: 'object' },
    });

    return TavrinUiDialogService.createDialog({
      listId: list.id,
      title: $translate.instant('MIGRATE_ELEMENT', { elementName: listElement.name }),
      dialogClassNames: ['tavrin-ui-dialog--medium'],
      templateUrl: '/lazy-modules/tavrin.dialogs/migrate-list-element-dialog',
      resolve: { settings: inject([], () => tavrinLazyLoad.load('tavrin.controls.settings')) },
      controller: inject(
        [
          '$dialog',
          '$injector',
          '$scope',
          'CollectionService',
          'ListElementGenerator',
          'TavrinConfirmService',
          'TavrinRest',
          'TavrinStore',
          'getSelectedLanguage',
          'utils',
        ],
        (
          $dialog,
          $injector,
          $scope,
          CollectionService,
          ListElementGenerator,
          TavrinConfirmService,
          TavrinRest,
          TavrinStore,
          getSelectedLanguage,
          utils,
        ) => {
          const categories = allCategories(TavrinStore.getEcMap());
          // A type without an entry cannot be converted, which leaves the selection below empty.
          const targets = availableMigrations[elementCategory.name] ?? [];
          const selectableElementCategories = categories.filter(({ id, name }) => id !== elementCategory.id && targets.includes(name));

          const newElementName$ = ObservableValue<string>(
            $translate.instant('DEFAULT_NAME_FOR_CLONED_RESOURCE', { name: listElement.name }),
          );
          const showNameError$ = ObservableValue<boolean>(false);
          // Hides the error as soon as something is typed. Whether the name is acceptable is
          // decided on submit, where blanks are trimmed.
          newElementName$.onChange((name) => name && showNameError$.setValue(false));
          // Falls back to the field's own category if there is no target, and `needsMigration$` is
          // then false.
          const selectedElementCategory$ = ObservableValue<ElementCategory>(selectableElementCategories[0] ?? elementCategory);
          const needsMigration$ = computed($scope, [selectedElementCategory$], ({ id }) => id !== elementCategory.id);
          // This one object is both exposed on the scope and sent on submit. It must be emptied in
          // place and never replaced, or the two would no longer share it.
          const migrationParameters = {};

          /** Starts with the settings of the new type. */
          const makeCopy = () => {
            const category = selectedElementCategory$.getValue();
            // The deep clone keeps the defaults and the user's edits away from the original field,
            // whose nested settings would otherwise be shared.
            const copy = { ...cloneDeep(listElement), elementcategory: category.id };
            return ListElementGenerator.setDefaultValuesOfListElementForEC(copy, category);
          };
          const copy$ = ObservableValue<ListElement>(makeCopy());
          // Parameters chosen for the former type make no sense for the next one, so they are
          // cleared before observers receive the new copy. Settings made on the former copy are
          // discarded too.
          selectedElementCategory$.onChange(() => {
            for (const key of Object.keys(migrationParameters)) delete (migrationParameters as Record<string, unknown>)[key];
            copy$.setValue(makeCopy());
          });

          const taskData = utils.getTaskData({ list, listElements, elementcategories: categories });
          // The title and the field that serves as the task category have to stay. Without task
          // data the second condition does not restrict anything.
          const originalElementCanBeDeprecated = !listElement.isPrimary && taskData?.listElement.uuid !== listElement.uuid;
          const deprecateOriginalElement$ = ObservableValue<boolean>(false);
          // Loading starts with the dialog rather than with the option to remove the field. Until
          // the names arrive, the exposed value is an empty string.
          const askingForms = loadFormsAskingFor($injector, listElement).then((forms) => map(forms, 'name').join(', '));

          /** Asks before a conversion that would lose values. */
          async function acceptsMisfits(conversion: object) {
            const url = path`lists/${list.id}/elements/${listElement.uuid}/migrate/misfits`;
            // if this fails, so does the conversion, which reports the reason
            const misfits = await TavrinRest.post<ConversionMisfits>(url, conversion).catch(() => null);
            // Three cases need no question: the check failed, nothing would be lost, or no value
            // fits. In the last case the server refuses the conversion anyway, so asking would be
            // pointless.
            if (!misfits?.count || !misfits.hasFittingValues) return true;
            const { count, total, examples } = misfits;
            const marks = getQuotationMarks(getSelectedLanguage());
            // Joining the pair of marks with a text puts the text between them. With the example
            // Maria and a count of 3, the result is “Maria” …, since two more values are not
            // named.
            const names = examples.map((text) => marks.join(shorten(text, 20))).join(', ') + (count > examples.length ? ' …' : '');
            return TavrinConfirmService.confirmAsBoolean({
              title: $translate.instant('MIGRATE_ELEMENT_DIALOG.MISFITS.TITLE'),
              text: $translate.instant('MIGRATE_ELEMENT_DIALOG.MISFITS.TEXT', { count, total, examples: names }),
              okButtonText: $translate.instant('BUTTONS.CONVERT'),
            });
          }

          // Leaving this handler without calling `resolve` or `reject` keeps the dialog open with
          // its input.
          $dialog.setCloseHandler(async ({ isCancel, reasonToClose, resolve, reject }) => {
            // Comes before the check of the name, so that a dialog with an empty name can still be
            // cancelled.
            if (isCancel) return reject(reasonToClose);
            if (!newElementName$.getValue()?.trim()) return showNameError$.setValue(true);
            // Name and category are not taken from the copy, because the copy still has the old
            // field's name; both come from their own observables below.
            const { description, businessData, elementData } = copy$.getValue();
            // Both actions start from the old field: `migrate` creates the new one from it, and
            // `deprecate` removes it afterwards.
            const source = TavrinStore.element({ listId: list.id, uuid: listElement.uuid });
            const newElementPrototype = {
              name: newElementName$.getValue(),
              description: description ?? '',
              elementcategory: selectedElementCategory$.getValue().id,
              businessData,
              elementData,
            };
            // The check gets the same prototype and parameters as the conversion itself, so its
            // answer applies to what is then sent. Declining returns to the open dialog.
            if (!(await acceptsMisfits({ newElementPrototype, migrationParameters }))) return;
            try {
              await TavrinStore.dispatch(source.migrate({ newElementPrototype, migrationParameters }));
            } catch {
              // the store reports the reason
              return;
            }
            // the new field exists now, so it must not be created again, even if removing the old one fails
            if (deprecateOriginalElement$.getValue()) await TavrinStore.dispatch(source.deprecate()).catch(() => {});
            resolve();
          });

          const getIcon = ({ id }: ElementCategory) => CollectionService.getIconClassNamesForListElement({ elementcategory: id });
          const getExplanation = ({ explanationTranslateId }: ElementCategory) => $translate.instant(explanationTranslateId);
          expose($scope, {
            list,
            listElements,
            copy$,
            newElementName$,
            showNameError$,
            deprecateOriginalElement$,
            originalElementCanBeDeprecated,
            askingForms$: ObservableValue.fromPromise(askingForms, ''),
            // The condition is enforced here too, so the option stays off for a field that has to
            // be kept.
            toggleDeprecateOriginalElement() {
              if (originalElementCanBeDeprecated) deprecateOriginalElement$.setValue(!deprecateOriginalElement$.getValue());
            },
            migrationParameters,
            selectableElementCategories,
            selectedElementCategory$,
            needsMigration$,
            getExplanationForElementCategory: getExplanation,
            getIconClassNamesForElementCategory: getIcon,
            getCategoryDialog: () =>
              tavrinLazyLoad.makeDialog(
                'tavrin.dialogs',
                'TavrinUiSelectDialog',
              )({
                titleTranslateId: 'CREATE_ELEMENT_DIALOG.TYPE',
                key: 'id',
                displayKey: 'translateId',
                translateOptions: true,
                options: selectableElementCategories,
                initialOption: selectedElementCategory$.getValue(),
                getIconClassNamesForOption: getIcon,
                getSubTitleForOption: getExplanation,
              }),
            // Without a choice the value is null, and the current category stays selected.
            selectCategory: (category: ElementCategory | null) => category && selectedElementCategory$.setValue(category),
          });
        },
      ),
    });
  }),
);
