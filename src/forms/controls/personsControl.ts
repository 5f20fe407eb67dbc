import { uniqBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { lazyModule } from '../../framework/modules';
import type { User } from '../../shared/records';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { controlController } from '../frame/connectControl';

lazyModule('tavrin.forms').component('tavrinFormViewPersonsInputControl', {
  templateUrl: '/lazy-modules/tavrin.forms/controls/persons-input',
  controller: controlController(({ scope, control, element, readList, writeValues, demand }, $injector) => {
    const SelectPersonDialog = $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'SelectPersonDialog');
    const users$ = ObservableValue<User[]>([]);
    onScopeEnd(
      scope,
      users$.onChange((users) =>
        writeValues({ [entryValueKey(element, 'persons')]: users.map(({ id }) => id), [entryValueKey(element, 'persons_sort')]: users }),
      ),
    );

    async function loadInitialUsers(ids: number[]) {
      // after a reload, a visitor's SDK has no users, but the restored answer still contains them
      const restored = readList<User>('persons_sort');
      const loaded = await $injector.get('TavrinStore').users().loadByIds(ids);
      const initial = ids.flatMap((id) => [...loaded, ...restored].find((user) => user.id === id) ?? []);
      users$.setValue(uniqBy([...initial, ...users$.getValue()], 'id'));
    }
    const ids = readList<number>('persons');
    // the answer keeps its ids until the selection changes
    if (ids.length > 0) loadInitialUsers(ids).catch((error) => console.warn('The chosen people could not be loaded.', error));

    expose(scope, {
      users$,
      errorMessage$: computed(scope, [users$], (users) => demand(users.length)),
      getPersonDialog: () =>
        SelectPersonDialog({ personsElement: element, excludedUserIds: users$.getValue().map(({ id }) => id), showAddMember: false }),
      addUser: (user: User) => users$.setValue(control.multiple ? uniqBy([...users$.getValue(), user], 'id') : [user]),
      removeUser: (user: User) => users$.setValue(users$.getValue().filter(({ id }) => id !== user.id)),
    });
  }),
});
