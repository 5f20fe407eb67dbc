import { isEqual, uniqBy } from 'lodash-es';
import { reportCompletion } from '../../binding/keys/takeOnEnter';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { isUsingKeyboard } from '../../binding/utils/focus';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { User } from '../../shared/records';
import { followMissingName } from './missingName';
import { type ControlLabel, controlDirective } from './valueControl';

interface Bindings extends ControlLabel {
  containerKey?: string;
  openAddPersonIfEmpty: boolean;
}

/** The people in a field. They can be selected from a list, or dragged here from other places. */
lazyModule('tavrin.controls.values').directive(
  'kelbroUiPersons',
  inject(
    ['$injector', '$q', 'connectValueControl', 'tavrinIsOnMobile', 'tavrinLazyLoad'],
    ($injector, $q, connectValueControl, isOnMobile, tavrinLazyLoad) =>
      controlDirective('/templates/shared/controls/persons', (place) => {
        const control = connectValueControl<Bindings>(
          place,
          // there is no edit mode, since every change is saved immediately
          { handlesEnter: true, hasEditMode: false },
          { containerKey: '?*', openAddPersonIfEmpty: '!*', showElementName: '!*', showElementIcon: '!*' },
        );
        const { listElement$, listEntry$, getStored, save } = control;
        const missingName = followMissingName($injector, control, control.openAddPersonIfEmpty);

        const isMultiple = () => listElement$.getValue().elementData?.multiple === true;
        const getStoredPersons = (): User[] => {
          const persons: User[] = getStored('persons_sort') ?? [];
          return isMultiple() ? persons : persons.slice(0, 1);
        };
        const persons$ = ObservableValue<User[]>([]);
        /** The last value that was saved. The entry may not contain it yet. */
        let written: number[] = [];
        const showStored = () => {
          written = getStored('persons') ?? [];
          persons$.setValue(getStoredPersons());
        };
        onScopeEnd(control, listEntry$.stream(showStored));
        onScopeEnd(control, listElement$.onChange(showStored));

        function update() {
          const persons = persons$.getValue().map(({ id }) => id);
          if (isEqual(persons, written)) return $q.resolve(listEntry$.getValue());
          written = persons;
          return save({ persons });
        }
        function addUser(user: User) {
          persons$.setValue(isMultiple() ? uniqBy([...persons$.getValue(), user], 'id') : [user]);
          return update();
        }
        function addChosen(user: User) {
          missingName.resolve(user);
          return addUser(user);
        }
        function addFromList(user: User) {
          void addChosen(user);
          if (!isMultiple() && isUsingKeyboard()) reportCompletion();
        }
        place.element.on('tavrin-assign-user', (_event: unknown, user: User) => {
          // users with read access can drag people too, but cannot drop them here
          if (control.canEdit$.getValue()) control.$applyAsync(() => void addUser(user));
        });

        expose(control, {
          isOnMobile,
          persons$,
          // over a cell, the new person replaces the former one
          canAdd$: computed(
            control,
            [control.canEdit$, persons$, listElement$],
            (canEdit, persons) => canEdit && (persons.length === 0 || isMultiple() || control.openAddPersonIfEmpty),
          ),

          update,
          reset: showStored,
          removeUser({ id }: User) {
            persons$.setValue(persons$.getValue().filter((person) => person.id !== id));
            return update();
          },
          getAddPersonDialog: () =>
            tavrinLazyLoad.makeDialog(
              'tavrin.dialogs',
              'SelectPersonDialog',
            )({
              excludedUserIds: persons$.getValue().map(({ id }) => id),
              personsElement: listElement$.getValue(),
              addPerson: addChosen,
              search: missingName.search(),
              takesOne: !isMultiple(),
            }),
          handleResultOfSelectPersonDialog: addFromList,
        });

        if (control.openAddPersonIfEmpty && (persons$.getValue().length === 0 || missingName.isThere())) {
          setTimeout(() => place.element.find('.tavrin-control-persons__add')[0]?.click());
        }
      }),
  ),
);
