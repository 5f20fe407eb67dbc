/** The five steps of the setup, in reverse order. */
import { identity, lowerFirst } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { listViewModi } from '../../shared/constants/views';
import type { ElementCategory, ElementCategoryName, ViewType } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { isValidEmail } from '../../shared/utils/names';
import type { InitialList, PreAppSetupElement } from '../contracts';
import { ownElementPlaceholders, type PreAppSetupListType, preAppSetupListTypes, STAGE } from './listTypes';
import { makeElementFactory } from './setupElements';
import { makeSetupStep } from './setupStep';

/** Provides the text of an input, with and without surrounding spaces. */
function makeInput(scope: angular.IScope) {
  const text$ = ObservableValue<string | null>('');
  // Null and blank input both become '', which the steps treat as missing; '  Plans ' becomes
  // 'Plans'.
  return { text$, value$: computed(scope, [text$], (text) => text?.trim() ?? '') };
}

/**
 * The steps do not wait for the event. The details are spread last, so a key called name among
 * them would replace the event's name.
 */
const track = ($injector: Injector, name: string, details = {}) =>
  void $injector.get('TavrinOnboardingService').trackEvent({ name, ...details });

/**
 * The last step. Everything except the addresses has been gathered by now, so confirming it
 * creates the list.
 */
const FendraPreAppSetupInviteMembersDialog = ($injector: Injector, gathered: Omit<InitialList, 'emails'>) =>
  makeSetupStep($injector, {
    number: 5,
    headingId: 'PRE_APP_SETUP.INVITE_MEMBERS_HEADING',
    textId: 'PRE_APP_SETUP.INVITE_MEMBERS_DESCRIPTION',
    contentUrl: '/lazy-modules/tavrin.fendra.onboarding/setup-invitations',
    backEvent: 'pre-app-invite-members-back',
    setUp(scope) {
      // Becomes true once a row holds text, even a malformed address; confirm does the actual
      // check.
      const isValid$ = ObservableValue(false);
      // An empty row is not an error, so nobody has to fill all of them.
      const isInvalid = (value: string) => value !== '' && !isValidEmail(value);
      function makeRow(isAdded = false) {
        const { text$, value$ } = makeInput(scope);
        const hasFocus$ = ObservableValue(false);
        // The callback reads rows, which is declared further down, so it must not run before the
        // rows have been created.
        onScopeEnd(
          scope,
          text$.onChange(() => isValid$.setValue(rows.some((row) => row.text$.getValue()))),
        );
        // The error waits until the input has lost focus, so a half-typed address is not marked
        // while the user is still typing.
        return {
          text$,
          value$,
          isAdded,
          hasFocus$,
          showsError$: computed(scope, [value$, hasFocus$], (value, hasFocus) => !hasFocus && isInvalid(value)),
        };
      }
      const rows: { text$: ReturnType<typeof makeInput>['text$']; value$: ReturnType<typeof makeInput>['value$'] }[] = [];
      for (let count = 0; count < 3; count++) rows.push(makeRow());
      // Adds to the same array that the scope, the change listeners and confirm use. Replacing the
      // array would leave them with the old rows.
      const addRow = () => rows.push(makeRow(true));
      expose(scope, { rows, addRow });
      return {
        isValid$,
        confirm({ isSkipped }) {
          // Skipping ignores what was typed, so a malformed address cannot block it. Otherwise
          // empty rows drop out: two filled rows of three give two addresses.
          const emails = isSkipped ? [] : rows.map(({ value$ }) => value$.getValue()).filter(Boolean);
          if (emails.some(isInvalid)) return undefined;
          track($injector, 'pre-app-invite-members-completed', { emails, count: emails.length });
          return $injector.get('FendraPreAppSetupService').createInitialList({ ...gathered, emails });
        },
      };
    },
  });

/**
 * Adds the default view to the list and, if a board needs it, an element that supplies the
 * columns.
 */
const FendraPreAppSetupChooseViewDialog = ($injector: Injector, gathered: Omit<InitialList, 'emails'>) =>
  makeSetupStep($injector, {
    number: 4,
    headingId: 'PRE_APP_SETUP.CHOOSE_VIEW_HEADING',
    textId: 'PRE_APP_SETUP.CHOOSE_VIEW_DESCRIPTION',
    contentUrl: '/lazy-modules/tavrin.fendra.onboarding/setup-view',
    backEvent: 'pre-app-choose-view-back',
    setUp(scope) {
      const { tasks, listElements, listPrototype } = gathered;
      const { categoryOf, makeElement } = makeElementFactory($injector);
      const viewType$ = ObservableValue<ViewType>(listViewModi.TABLE);
      const views = [
        { type: listViewModi.TABLE, nameId: 'VIEW_MODI.TABLE' },
        { type: listViewModi.KANBAN, nameId: 'VIEW_MODI.KANBAN' },
        { type: listViewModi.LIST, nameId: 'VIEW_MODI.LIST' },
      ].map((view) => ({ ...view, icon: $injector.get('utils').getIconClassNamesForViewType(view.type) }));
      expose(scope, { views, viewType$ });
      // The columns of a board come from categories or persons.
      const columnTypes = [categoryOf('Categories').id, categoryOf('Persons').id];
      // The first match in the order of the list's fields wins. A 'travel_places' list whose
      // chosen fields are all suggestions has no match, as it offers only text, link, number and
      // file fields.
      const givenColumns = listElements.find((element) => columnTypes.includes(element.elementcategory));
      // Made once per step, so the preview and the final list use the same element.
      const columnElement = givenColumns ?? { ...makeElement(STAGE, 'Categories'), elementData: { multiple: false } };
      return {
        isValid$: ObservableValue(true),
        preview$: computed(scope, [viewType$], (viewType) => ({
          name: listPrototype.name,
          tasks,
          elements: listElements,
          viewType,
          columnElement,
        })),
        confirm() {
          const viewType = viewType$.getValue();
          track($injector, 'pre-app-choose-view-completed', { viewType });
          // The preview always receives a column element, but the list gains the extra one only
          // for a board that has no column field of its own.
          const needsColumns = viewType === listViewModi.KANBAN && !givenColumns;
          // Builds new objects and leaves gathered unchanged. Choosing the board, going back and
          // then choosing the table therefore leaves no extra column element behind.
          return FendraPreAppSetupInviteMembersDialog($injector, {
            ...gathered,
            listElements: needsColumns ? [...listElements, columnElement] : listElements,
            listPrototype: { ...listPrototype, defaultViewModus: viewType },
          });
        },
      };
    },
  });

const FendraPreAppSetupChooseElementsDialog = ($injector: Injector, gathered: Omit<InitialList, 'emails' | 'listElements'>) =>
  makeSetupStep($injector, {
    number: 3,
    headingId: 'PRE_APP_SETUP.CHOOSE_ELEMENTS_HEADING',
    textId: 'PRE_APP_SETUP.CHOOSE_ELEMENTS_DESCRIPTION',
    contentUrl: '/lazy-modules/tavrin.fendra.onboarding/setup-elements',
    backEvent: 'pre-app-add-elements-back',
    setUp(scope) {
      const { categoryOf, makeElement, makeStageElement } = makeElementFactory($injector);
      const { getIconClassNamesForElementcategory, getIconClassNamesForListElement } = $injector.get('CollectionService');
      const listType = preAppSetupListTypes[gathered.listTypeId];
      // The mark matters later: createTasks looks for the primary element to fill in the entered
      // titles.
      const primary: PreAppSetupElement = { ...makeElement(listType.primaryElementTitleTranslateId, 'Textfield'), isPrimary: true };
      // A task list always gets its stage, whatever the user selects, since tagAsTaskList needs
      // categories for its tags.
      const fixed = listType.id === 'tasks' ? [primary, makeStageElement()] : [primary];
      const suggestions = Object.entries(listType.suggestions).map(([nameId, category]) =>
        nameId === STAGE ? makeStageElement() : makeElement(nameId, category),
      );

      // The user's own field gets its uuid up front, so the selection can refer to it while its
      // name and type still change.
      const ownUuid = createUuid();
      const ownName = makeInput(scope);
      const ownCategory$ = ObservableValue(categoryOf('Textfield'));
      const hasNameError$ = ObservableValue(false);
      /** In the order in which the user has selected them. */
      const chosenUuids$ = ObservableValue<string[]>([]);
      const isChosen = (uuid: string) => chosenUuids$.getValue().includes(uuid);
      function toggle(uuid: string) {
        const chosen = chosenUuids$.getValue();
        // Selecting again moves a field to the end: with [A, B], toggling A twice gives [B] and
        // then [B, A].
        chosenUuids$.setValue(isChosen(uuid) ? chosen.filter((other) => other !== uuid) : [...chosen, uuid]);
      }
      // Fixed fields come first, then the chosen ones in order of selection. With suggestions A
      // and B and the choice [B, own, A], the result is primary, B, own, A. A change of the own
      // field's name or type also recomputes it.
      const elements$ = computed(scope, [chosenUuids$, ownName.value$, ownCategory$], (uuids, name, { id }) => {
        const offered = [...suggestions, { uuid: ownUuid, name, elementcategory: id }];
        return [...fixed, ...uuids.flatMap((uuid) => offered.filter((element) => element.uuid === uuid))];
      });
      onScopeEnd(
        scope,
        ownName.value$.onChange((name, formerName) => {
          // The error is recorded even while the own field is not selected, but is shown only once
          // it is.
          hasNameError$.setValue(name === '');
          // Typing the first character selects the own field. Later characters do not, so a user
          // who deselects it can go on editing the name without it being selected again.
          if (!formerName && !isChosen(ownUuid)) toggle(ownUuid);
        }),
      );

      const makeSelectDialog = $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');
      expose(scope, {
        suggestions,
        ownUuid,
        ownName$: ownName.text$,
        ownCategory$,
        ownPlaceholderId$: computed(scope, [ownCategory$], ({ name }) => ownElementPlaceholders[name]),
        showsNameError$: computed(scope, [hasNameError$, chosenUuids$], (hasError) => hasError && isChosen(ownUuid)),
        isChosen,
        toggle,
        getIconClassNamesForElementcategory,
        getIconClassNamesForListElement,
        // The options are the keys of ownElementPlaceholders, so a type added there is offered
        // here too.
        ElementcategoriesSelectionDialog: () =>
          makeSelectDialog<ElementCategory>({
            options: (Object.keys(ownElementPlaceholders) as ElementCategoryName[]).map(categoryOf),
            key: 'id',
            displayKey: 'translateId',
            translateOptions: true,
            getIconClassNamesForOption: getIconClassNamesForElementcategory,
            initialOption: ownCategory$.getValue(),
          }),
      });
      // At least one field must be chosen; the fixed ones do not count.
      return {
        isValid$: computed(scope, [chosenUuids$], ({ length }) => length > 0),
        preview$: computed(scope, [elements$], (elements) => ({ name: gathered.listPrototype.name, tasks: gathered.tasks, elements })),
        confirm() {
          const listElements = elements$.getValue();
          // Needed in addition to the listener above: someone who selects the own field without
          // ever typing has triggered no change. An unselected own field is not in listElements,
          // so its empty name does no harm.
          hasNameError$.setValue(listElements.some(({ name }) => name === ''));
          if (hasNameError$.getValue()) return undefined;
          // The event gets only names and types, while the next step receives the complete
          // elements.
          const elements = listElements.map(({ name, elementcategory }) => ({ name, elementcategory }));
          track($injector, 'pre-app-add-elements-completed', { elements });
          return FendraPreAppSetupChooseViewDialog($injector, { ...gathered, listElements });
        },
      };
    },
  });

const FendraPreAppSetupAddTasksDialog = ($injector: Injector, listName: string) =>
  makeSetupStep($injector, {
    number: 2,
    headingId: 'PRE_APP_SETUP.ADD_TASKS_HEADING',
    textId: 'PRE_APP_SETUP.ADD_TASKS_DESCRIPTION',
    contentUrl: '/lazy-modules/tavrin.fendra.onboarding/setup-entries',
    backEvent: 'pre-app-add-tasks-back',
    setUp(scope) {
      const $translate = $injector.get('$translate');
      const { makeElement } = makeElementFactory($injector);
      const listType$ = ObservableValue<PreAppSetupListType | undefined>(undefined);
      // Five inputs: the first two are the item names, the remaining three the titles of the first
      // entries.
      const [singular, plural, ...titles] = Array.from({ length: 5 }, () => makeInput(scope));
      const tasks$ = computed(
        scope,
        titles.map(({ value$ }) => value$),
        (...tasks) => tasks,
      );
      /** The texts are titles. Within sentences, only German writes nouns with a capital letter. */
      const translateNoun = (id: TextId) => ($translate.use() === 'de' ? identity : lowerFirst)($translate.instant(id));
      // Null and '' differ here. Null means that the type needs no item names, as with 'tasks',
      // while '' means that the user of a 'custom' list has yet to enter one.
      const itemNames$ = computed(scope, [listType$, singular.value$, plural.value$], (type, itemName, itemNamePlural) => {
        if (!type || type.id === 'tasks') return { itemName: null, itemNamePlural: null };
        if (type.id === 'custom') return { itemName, itemNamePlural };
        return {
          itemName: translateNoun(type.itemNamesSingularTranslateId),
          itemNamePlural: translateNoun(type.itemNamesPluralTranslateId),
        };
      });

      expose(scope, {
        listTypes: Object.values(preAppSetupListTypes),
        listType$,
        singular$: singular.text$,
        plural$: plural.text$,
        titles,
        placeholder$: computed(scope, [listType$, itemNames$], (type, { itemName }) => {
          const entryType = type?.id === 'tasks' ? 'task' : type ? 'custom' : 'generic';
          // Falls back to the type's own singular for 'tasks', whose item name is null, and for
          // 'custom' as long as nothing is typed. Without a type it stays undefined.
          const entryName = itemName || (type && translateNoun(type.itemNamesSingularTranslateId));
          return `${$translate.instant('LIST_ENTRIES.ADD_ENTRY', { entryType, entryName })}...`;
        }),
      });
      // Names one gap at a time, from the type to the entries. All three titles are required, so a
      // single blank one still counts as missing.
      const missingId$ = computed(scope, [listType$, tasks$, itemNames$], (type, tasks, itemNames) => {
        if (!type) return 'PRE_APP_SETUP.MISSING.LIST_TYPE';
        if (Object.values(itemNames).includes('')) return 'PRE_APP_SETUP.MISSING.ITEM_NAMES';
        return tasks.includes('') ? 'PRE_APP_SETUP.MISSING.ENTRIES' : null;
      });
      // Validity is derived from the missing text, so the two cannot contradict each other.
      return {
        isValid$: computed(scope, [missingId$], (missingId) => !missingId),
        missingId$,
        preview$: computed(scope, [listType$, tasks$], (type, tasks) => ({
          name: listName,
          tasks,
          elements: type && [makeElement(type.primaryElementTitleTranslateId, 'Textfield')],
        })),
        confirm() {
          const [type, tasks] = [listType$.getValue(), tasks$.getValue()];
          if (!type) return undefined;
          track($injector, 'pre-app-add-tasks-completed', { tasks });
          // For 'tasks' this stores null for both item names, for the other types the translated
          // or typed ones.
          const listPrototype = { name: listName, ...itemNames$.getValue() };
          return FendraPreAppSetupChooseElementsDialog($injector, { tasks, listPrototype, listTypeId: type.id });
        },
      };
    },
  });

/** Resolves with the new list. The user cannot close the dialog in any other way. */
export const FendraPreAppSetupDialog = ($injector: Injector) =>
  makeSetupStep($injector, {
    number: 1,
    headingId: 'PRE_APP_SETUP.CREATE_FIRST_LIST_HEADING',
    textId: 'PRE_APP_SETUP.CREATE_FIRST_LIST_DESCRIPTION',
    contentUrl: '/lazy-modules/tavrin.fendra.onboarding/setup-name',
    setUp(scope) {
      // Remove it here, because it would otherwise stay until the first state change ends, which waits for these dialogs.
      document.getElementById('tavrin-loading-screen')?.remove();
      $injector.get('TavrinTitleService').setTitle($injector.get('$translate').instant('PRE_APP_SETUP.CREATE_FIRST_LIST_HEADING'));
      track($injector, 'pre-app-started');
      const { text$, value$ } = makeInput(scope);
      expose(scope, { listName$: text$ });
      return {
        isValid$: computed(scope, [value$], Boolean),
        missingId$: computed(scope, [value$], (name) => (name ? null : 'PRE_APP_SETUP.MISSING.LIST_NAME')),
        preview$: computed(scope, [value$], (name) => ({ name })),
        // Passes on the trimmed name, which the later steps use for the preview and the list
        // itself.
        confirm() {
          track($injector, 'pre-app-list-name-completed', { listName: value$.getValue() });
          return FendraPreAppSetupAddTasksDialog($injector, value$.getValue());
        },
      };
    },
  });
