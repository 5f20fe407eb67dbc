/*
 * Registers a factory for the dialog that makes a list usable for tasks by choosing a category
 * field and two of its labels, one for open and one for done entries. When it opens, the elements
 * are loaded and a choice is suggested from resource tags, or by position if there are none.
 * Submitting first creates a suitable field if the list lacks one, then stores the whole choice as
 * resource tags. Disabling removes just the tag of the list itself.
 */
import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { categoryColors } from '../../shared/constants/lists';
import { CODES, type ListElement, type PredefinedCategory } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { findByResourceTag, getPossibleTaskElements, getTaskData } from '../../shared/utils/entries/tasks';
import { describeError } from '../../shared/utils/errorOf';

const { LIST, LIST_ELEMENT, CATEGORY } = CODES.resourceTypes;
/** The add-on uses the resource tags of the general edition. */
const tagged = (tag: string) => ({ appType: 'fendra' as const, tag });
/**
 * Pairs the name of each new label with the flag that marks its colour. The order matters: new
 * labels have no tags yet, so `chooseElement` takes the first as to-do and the last as done.
 */
const options = [
  ['NEW_LIST_TEMPLATE.STAGE_CATEGORIES.TODO', 'taskAddonTodoColor'],
  ['NEW_LIST_TEMPLATE.STAGE_CATEGORIES.DONE', 'taskAddonDoneColor'],
] as const;
/**
 * Skips deprecated labels and returns an empty array for a missing element or one without labels.
 */
const categoriesOf = (element: ListElement | undefined) =>
  (element?.elementData?.predefinedCategories ?? []).filter(({ deprecated_at }) => !deprecated_at);

lazyModule('tavrin.dialogs').factory(
  'TavrinTaskAddonDialog',
  inject(
    [
      '$translate',
      'AddonSettingsLogic',
      'CollectionService',
      'globals',
      'ListElementGenerator',
      'TavrinStore',
      'TavrinUiDialogService',
      'TavrinUiSelectDialog',
    ],
    (
      $translate,
      logic,
      { getIconClassNamesForListElement },
      { appType },
      ListElementGenerator,
      TavrinStore,
      TavrinUiDialogService,
      TavrinUiSelectDialog,
    ) =>
      ({ list, addon }) => {
        const TavrinTaskAddonSettingsController = inject(['$dialog', '$scope'], ($dialog, $scope) => {
          const listId = list.id;
          const elementcategories = Object.values(TavrinStore.getEcMap());
          const listElements$ = ObservableValue<ListElement[]>([]);
          const candidates$ = computed($scope, [listElements$], (listElements) =>
            getPossibleTaskElements({ elementcategories, listElements }),
          );
          // This and the two labels stay undefined until `chooseElement` accepts a field.
          const element$ = ObservableValue<ListElement>();
          const todo$ = ObservableValue<PredefinedCategory>();
          const done$ = ObservableValue<PredefinedCategory>();
          const errorMessage$ = ObservableValue<string | null>(null);
          /** True if the list has no field with two labels to select from. */
          const lacksElement$ = ObservableValue<boolean>(false);
          const savingInProgress$ = ObservableValue<boolean>(false);
          const isAmbiguous$ = computed($scope, [todo$, done$], (todo, done) => Boolean(todo) && todo?.id === done?.id);

          // Prefers tagged labels and falls back to the first and last: untagged labels A, B, C
          // give A as to-do and C as done. A field with no label, or with one label serving as
          // both, only sets `lacksElement$` and leaves the previous choice untouched.
          function chooseElement(element: ListElement | undefined) {
            const categories = categoriesOf(element);
            const todo = findByResourceTag(categories, tagged('todo')) ?? categories[0];
            const done = findByResourceTag(categories, tagged('done')) ?? categories.at(-1);
            lacksElement$.setValue(!todo || todo === done);
            if (lacksElement$.getValue()) return;
            element$.setValue(element);
            todo$.setValue(todo);
            done$.setValue(done);
          }

          const elements = TavrinStore.elements({ listId });
          // Keeps the elements, and with them the candidates, up to date. It does not call
          // `chooseElement`, so a later change in the store does not overwrite what the user has
          // selected.
          onScopeEnd(
            $scope,
            elements.subscribe((change) => listElements$.setValue(change.elements)),
          );
          elements.load().then(
            (loaded) => {
              // Has to come before the choice, because `candidates$` is derived from these
              // elements and is read in the next statement.
              listElements$.setValue(loaded);
              chooseElement(findByResourceTag(candidates$.getValue(), tagged('stage')) ?? candidates$.getValue()[0]);
            },
            (error) => errorMessage$.setValue(describeError(error) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION')),
          );

          // Called from the template as well as from the close handler; the flag prevents a second
          // field from being created while the first request is running.
          async function createElement() {
            if (savingInProgress$.getValue()) return;
            savingInProgress$.setValue(true);
            const element = ListElementGenerator.createListElementFor({
              elementcategory: elementcategories.find(({ name }) => name === 'Categories')!,
              listElements: listElements$.getValue(),
              name: $translate.instant('NEW_LIST_TEMPLATE.ELEMENTS.STAGE'),
              listId,
            });
            // The UUIDs are made here, but the numeric part of the tagging needs the ids from the
            // server's response, so this local data is not passed to `chooseElement`.
            const predefinedCategories = options.map(([name, flag]) => ({
              uuid: createUuid(),
              name: $translate.instant(name),
              colorHex: categoryColors.find((color) => color[flag])?.colorHex,
              deprecated_at: null,
            }));
            // Written after the spread, these values override those of the generated element while
            // its other data is kept.
            const elementData = { ...element.elementData, multiple: false, predefinedCategories };
            // the labels are tagged by the ids that the server assigns; a failure is reported by the global handler
            await TavrinStore.dispatch<ListElement>(elements.create({ ...element, elementData }), { waitForServerResponse: true }).then(
              chooseElement,
              () => {},
            );
            // Also runs after a failure, since both outcomes are handled above. `lacksElement$`
            // then stays true, which tells the close handler that no field was created.
            savingInProgress$.setValue(false);
          }

          $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
            if (isCancel) return reject();
            // with the same category for both, entries could never be marked as done
            if (savingInProgress$.getValue() || isAmbiguous$.getValue()) return;
            // On success `createElement` selects the new field, which clears `lacksElement$`. If
            // it is still set afterwards, the handler stops before any tag is written.
            if (lacksElement$.getValue()) await createElement();
            if (lacksElement$.getValue()) return;
            // Read only now, because the step above may have just set these values.
            const [element, todo, done] = [element$.getValue(), todo$.getValue(), done$.getValue()];
            // Reached, for example, when loading the elements failed: `lacksElement$` is still
            // false then, but nothing has been selected.
            if (!element || !todo || !done) return reject();
            const current = getTaskData({ list, listElements: listElements$.getValue(), elementcategories, appType });
            // An unchanged choice is confirmed without a request. If the list has no task data
            // yet, the comparison fails and the tags are written.
            if (current?.listElement.id === element.id && current.todo?.id === todo.id && current.done?.id === done.id) return resolve();

            const elementId = element.id;
            const tellFailure = logic.startAttempt('ADD_ONS.ERRORS.SAVING_SETTINGS_FAILED');
            try {
              // The label tags need the element id as well as the category id, so a new field must
              // have been returned by the server before this point.
              await TavrinStore.addResourceTags([
                { resourceType: LIST, tag: 'tasks', listId },
                { resourceType: LIST_ELEMENT, tag: 'stage', listId, elementId },
                { resourceType: CATEGORY, tag: 'todo', listId, elementId, categoryId: todo.id },
                { resourceType: CATEGORY, tag: 'done', listId, elementId, categoryId: done.id },
              ]);
              resolve();
            } catch (error) {
              tellFailure(error);
            }
          });

          const choice = { key: 'uuid', displayKey: 'name' };
          expose($scope, {
            addon,
            element$,
            todo$,
            done$,
            errorMessage$,
            lacksElement$,
            createElement,
            isAmbiguous$,
            savingInProgress$,
            getIconClassNamesForListElement,
            chooseElement,
            getElementDialog: () =>
              TavrinUiSelectDialog({
                ...choice,
                titleTranslateId: 'LIST_ADD_ONS.TASKS.CATEGORY_ELEMENT',
                options: candidates$,
                initialOption: element$.getValue(),
                getIconClassNamesForOption: getIconClassNamesForListElement,
              }),
            // The labels are read when the dialog opens, so they belong to the field selected at
            // that moment.
            getCategoryDialog: (titleTranslateId: TextId, initialOption: PredefinedCategory) =>
              TavrinUiSelectDialog({
                ...choice,
                titleTranslateId,
                options: categoriesOf(element$.getValue()),
                initialOption,
                // Labels have no icon of their own here; each option shows the icon of the field.
                getIconClassNamesForOption: () => getIconClassNamesForListElement(element$.getValue()),
              }),
            // Asks first and then removes the tag directly, without going through the close
            // handler's saving steps.
            async disable() {
              if (!(await logic.confirmRemoval(addon))) return;
              const tellFailure = logic.startAttempt('ADD_ONS.ERRORS.DISABLE_FAILED');
              savingInProgress$.setValue(true);
              // the field and its categories keep their tags, and are suggested again next time
              await TavrinStore.removeResourceTags([{ resourceType: LIST, tag: 'tasks', listId }]).catch(() => tellFailure());
              savingInProgress$.setValue(false);
              // Cancelling is needed here, as submitting would run the saving steps and tag the
              // list again.
              $dialog.cancel();
            },
          });
        });

        return TavrinUiDialogService.createDialog({
          title: $translate.instant(addon.name),
          templateUrl: '/templates/addons/tavrin-task-addon-settings',
          controller: TavrinTaskAddonSettingsController,
        });
      },
  ),
);
