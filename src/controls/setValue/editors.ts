import { uniqBy } from 'lodash-es';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { moment } from '../../shared/dateTime';
import type { List, ListElement, ListEntry, User } from '../../shared/records';
import { getLabelColors } from '../../shared/utils/colors';
import { toISODateString } from '../../shared/utils/entries/entryDefaults';
import { unescapeHtml } from '../../shared/utils/html';
import { readNumberInput } from '../../shared/utils/readNumbers';
import type { DateEditResult } from '../contracts';

interface Bindings {
  /** Undefined while the input is invalid. */
  model$: Observable<unknown>;
  listElement$: ReadOnlyObservableValue<ListElement>;
  containerKey?: string;
  /** Whether people who have left the list can be chosen, because the value is one to look for. */
  withFormerMembers$: ReadOnlyObservableValue<boolean>;
}

type Editor = Bindings & { $scope: angular.IScope; $injector: Injector };

/** Creates the controller of an editor, which sets the initial value of the model. */
const editor = (startValue: unknown, setUp: (editor: Editor) => void = () => {}) =>
  inject(['$attrs', '$injector', '$scope', 'tavgularComponentBindings'], ($attrs, $injector, $scope, tavgularComponentBindings) => {
    const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
      model$: '=tavModel',
      listElement$: '<',
      containerKey: '?*',
      withFormerMembers$: '!$',
    });
    bindings.model$.setValue(startValue);
    expose($scope, { model$: bindings.model$, containerKey: bindings.containerKey });
    setUp({ ...bindings, $scope, $injector });
  });

/** Lets the user select records, whose keys are the model. Changing the field clears the selection. */
function makeChoice<Item, Key>({ $scope, model$, listElement$ }: Editor, keyOf: (item: Item) => Key) {
  const chosen$ = ObservableValue<Item[]>([]);
  onScopeEnd(
    $scope,
    chosen$.onChange((chosen) => model$.setValue(chosen.map(keyOf))),
    listElement$.onChange((element, last) => element.uuid === last?.uuid || chosen$.setValue([])),
  );
  return {
    chosen$,
    getKeys: () => chosen$.getValue().map(keyOf),
    add: (item: Item) => chosen$.setValue(uniqBy([...chosen$.getValue(), item], keyOf)),
    remove: (item: Item) => chosen$.setValue(chosen$.getValue().filter((other) => keyOf(other) !== keyOf(item))),
  };
}

function setUpNumber({ $scope, $injector, model$, listElement$ }: Editor) {
  const text$ = ObservableValue('');
  const { decimalFormat } = $injector.get('AuthenticationService').getUserSettings();
  onScopeEnd(
    $scope,
    ObservableValue.onChange([text$, listElement$], (text, element) =>
      model$.setValue(readNumberInput(text ?? '', decimalFormat, element)),
    ),
  );
  expose($scope, { text$, isInvalid$: computed($scope, [model$], (value) => value === undefined) });
}

/** A copied link often ends with a blank or a line break. */
function setUpLink({ $scope, model$ }: Editor) {
  const text$ = ObservableValue('');
  onScopeEnd(
    $scope,
    text$.onChange((text) => model$.setValue((text ?? '').trim())),
  );
  expose($scope, { text$ });
}

function setUpCategories(editor: Editor) {
  const { $scope, $injector, model$, listElement$ } = editor;
  onScopeEnd(
    $scope,
    listElement$.onChange((element, last) => element.uuid === last?.uuid || model$.setValue([])),
  );
  const categories$ = computed($scope, [listElement$, model$], (element, ids) =>
    (element.elementData?.predefinedCategories ?? [])
      .filter(({ deprecated_at }) => !deprecated_at)
      .map(({ id, name, colorHex }) => ({
        categoryId: id,
        categoryName: name,
        colorHex,
        isSelected: Array.isArray(ids) && ids.includes(id),
      })),
  );
  type Category = ReturnType<typeof categories$.getValue>[number];
  const { backgroundColorActiveDefault } = $injector.get('KelbroUiCategoryConfig');
  expose($scope, {
    categories$,
    getCategoryStyle: ({ colorHex }: Category) => getLabelColors(colorHex || backgroundColorActiveDefault),
    toggleCategory({ categoryId }: Category) {
      const keepsOthers = listElement$.getValue().elementData?.multiple !== false;
      const selected = categories$
        .getValue()
        .filter((other) => (other.categoryId === categoryId ? !other.isSelected : keepsOthers && other.isSelected));
      model$.setValue(selected.map((category) => category.categoryId));
    },
  });
}

function setUpReferences(editor: Editor) {
  const { $scope, $injector, listElement$ } = editor;
  const choice = makeChoice(editor, ({ uuid }: ListEntry) => uuid);
  const defaultEntryName = $injector.get('utils').getListEntryNameForList();
  expose($scope, {
    defaultEntryName,
    selectedReferences$: choice.chosen$,
    addReference: choice.add,
    removedReference: choice.remove,
    getTitle: ({ displayString }: ListEntry) => unescapeHtml(displayString ?? '') || defaultEntryName,
    AddReferenceDialog() {
      const { childList, childListElements } = listElement$.getValue().elementData ?? {};
      const options = { childList: childList as List, childListElements, excludedUUIDs: choice.getKeys(), allowCreation: false };
      return $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'SelectReferenceDialog')(options);
    },
  });
}

function setUpPersons(editor: Editor) {
  const { $scope, $injector, listElement$, withFormerMembers$ } = editor;
  const choice = makeChoice(editor, ({ id }: User) => id);
  expose($scope, {
    selectedPersons$: choice.chosen$,
    addPerson: choice.add,
    removedPerson: choice.remove,
    AddPersonDialog() {
      const options = {
        personsElement: listElement$.getValue(),
        excludedUserIds: choice.getKeys(),
        showAddMember: false,
        withFormerMembers: withFormerMembers$.getValue(),
      };
      return $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'SelectPersonDialog')(options);
    },
  });
}

function setUpDate({ $scope, $injector, model$, listElement$ }: Editor) {
  const read = (value: unknown) => (value && moment(value as string).isValid() ? moment(value as string) : null);
  expose($scope, {
    DateEditDialog() {
      const options = { title: listElement$.getValue().name, date: read(model$.getValue()), showClearDate: true };
      return $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'SelectDayDialog')(options);
    },
    // store a day without time: east of Greenwich, a timestamp would be the day before
    setDateResult: ({ date }: DateEditResult) => model$.setValue(read(date) && toISODateString({ date, hasTime: false })),
    formatDate: (value: unknown) =>
      read(value)?.format($injector.get('DateControlService').getFormat('date')) ?? $injector.get('$translate').instant('NO_SELECTION'),
  });
}

lazyModule('tavrin.controls.setValue')
  .component('kelbroUiTextfieldSetValue', {
    templateUrl: '/lazy-modules/tavrin.controls.setValue/textfieldSetValue',
    controller: editor(''),
  })
  .component('kelbroUiLinkSetValue', {
    templateUrl: '/lazy-modules/tavrin.controls.setValue/linkSetValue',
    controller: editor('', setUpLink),
  })
  .component('kelbroUiCheckboxSetValue', {
    templateUrl: '/lazy-modules/tavrin.controls.setValue/checkboxSetValue',
    controller: editor(false),
  })
  .component('kelbroUiSubentriesSetValue', {
    templateUrl: '/lazy-modules/tavrin.controls.setValue/subentriesSetValue',
    controller: editor(false),
  })
  .component('kelbroUiNumbertextfieldSetValue', {
    templateUrl: '/lazy-modules/tavrin.controls.setValue/numbertextfieldSetValue',
    controller: editor(null, setUpNumber),
  })
  .component('kelbroUiCategoriesSetValue', {
    templateUrl: '/lazy-modules/tavrin.controls.setValue/categoriesSetValue',
    controller: editor([], setUpCategories),
  })
  .component('kelbroUiReferencesSetValue', {
    templateUrl: '/lazy-modules/tavrin.controls.setValue/referencesSetValue',
    controller: editor([], setUpReferences),
  })
  .component('kelbroUiPersonsSetValue', {
    templateUrl: '/lazy-modules/tavrin.controls.setValue/personsSetValue',
    controller: editor([], setUpPersons),
  })
  .component('kelbroUiDateSetValue', {
    templateUrl: '/lazy-modules/tavrin.controls.setValue/dateSetValue',
    controller: editor(null, setUpDate),
  });
