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
    ['$attrs', '$injector', '$scope', 'tavrinLazyLoad', 'TavrinStore'],
    ($attrs, $injector, $scope, { makeDialog }, TavrinStore) => {
      const { element$, expression$, report } = bindValueInput($scope, $attrs, $injector);
      const ids$ = computed($scope, [expression$], (expression) => getConstantArray<number>(expression?.persons));
      const persons$ = $scope.AsyncComputedObservableValue(
        [ids$],
        (ids) => (ids.length ? TavrinStore.users().loadByIds(ids) : []),
        [] as User[],
      );

      expose($scope, {
        persons$,
        getPersonDialog() {
          const excludedUserIds = persons$.getValue().map(({ id }) => id);
          return makeDialog(
            'tavrin.dialogs',
            'SelectPersonDialog',
          )({ personsElement: element$.getValue(), excludedUserIds, showAddMember: false });
        },
        addPerson: (user: User | null | undefined) => user && report(buildPersonsElementValueExpression(union(ids$.getValue(), [user.id]))),
        removePerson: ({ id }: User) => report(buildPersonsElementValueExpression(without(ids$.getValue(), id))),
      });
    },
  ),
});
