/*
 * Edits the fixed list of persons in an automation. The expression stores user ids, which are
 * loaded as users for display, and adding or removing somebody reports a new list of ids. Adding
 * is also the moment when ids of people who no longer belong to the list of the element are
 * dropped.
 */
import { union, without } from 'lodash-es';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { buildPersonsElementValueExpression, getConstantArray } from '../../shared/automations/expressions';
import type { User } from '../../shared/records';
import { bindValueInput } from './valueInput';

lazyModule('tavrin.automations').component('tavrinAutomationPersonsElementValueInput', {
  templateUrl: '/lazy-modules/tavrin.automations/persons-element-value-input',
  controller: inject(
    ['$attrs', '$injector', '$scope', '$translate', 'tavrinLazyLoad', 'TavrinStore'],
    ($attrs, $injector, $scope, $translate, { makeDialog }, TavrinStore) => {
      const { element$, expression$, report } = bindValueInput($scope, $attrs, $injector);
      const ids$ = computed($scope, [expression$], (expression) => getConstantArray<number>(expression?.persons));
      // Somebody who has left stays visible here until the user replaces them. Runs leave them out.
      const persons$ = $scope.AsyncComputedObservableValue(
        [ids$],
        async (ids) => {
          const users = ids.length ? await TavrinStore.users().loadByIds(ids) : [];
          const unknown = { displayname: $translate.instant('UNKNOWN_USER'), initials: '?' } as User;
          // Goes through the ids and not the loaded users, which keeps the stored order and a
          // place for each id. With ids 7 and 9 and only user 9 found, the result is a placeholder
          // with id 7, then user 9. The placeholder needs the id so that it can be removed.
          return ids.map((id) => users.find((user) => user.id === id) ?? { ...unknown, id });
        },
        [] as User[],
      );
      async function withoutFormerMembers(ids: number[]) {
        const { listId } = element$.getValue();
        // Without a list there is nobody to compare with, so the ids stay as they are.
        if (!listId || !ids.length) return ids;
        // The empty query with the highest limit asks for all users of the list. A smaller limit
        // could make present members look like former ones.
        const { users } = await TavrinStore.listUsers({ listId }).search({ query: '', limit: Number.MAX_SAFE_INTEGER });
        return ids.filter((id) => users.some((user) => user.id === id));
      }

      expose($scope, {
        persons$,
        getPersonDialog() {
          const excludedUserIds = persons$.getValue().map(({ id }) => id);
          return makeDialog(
            'tavrin.dialogs',
            'SelectPersonDialog',
          )({ personsElement: element$.getValue(), excludedUserIds, showAddMember: false });
        },
        async addPerson(user: User | null | undefined) {
          if (!user) return;
          // If the users cannot be loaded, the ids are kept, so a failed request never removes
          // anybody. Adding 12 to 7 and 9, where 7 has left, gives 9 and 12, but 7, 9 and 12 after
          // a failure.
          const kept = await withoutFormerMembers(ids$.getValue()).catch(() => ids$.getValue());
          report(buildPersonsElementValueExpression(union(kept, [user.id])));
        },
        removePerson: ({ id }: User) => report(buildPersonsElementValueExpression(without(ids$.getValue(), id))),
      });
    },
  ),
});
