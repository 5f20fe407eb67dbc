/*
 * Edits the dependencies of an entry in an automation: the referenced entries, a tag with details
 * for each, and the milestone flag. All of them sit in one expression, so `value$` unpacks it and
 * `change` packs it again with the edited part replaced. The referenced entries are loaded from
 * the list that the element belongs to, because the expression holds just their uuids.
 */
import { union, without } from 'lodash-es';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import {
  buildDependenciesElementValueExpression,
  type DependenciesValue,
  getDependenciesValue,
} from '../../shared/automations/expressions';
import type { DependencyTag, ListEntry, Uuid } from '../../shared/records';
import { distinct } from '../model/editing';
import { bindValueInput, followEntries } from './valueInput';

lazyModule('tavrin.automations').component('tavrinAutomationDependenciesElementValueInput', {
  templateUrl: '/lazy-modules/tavrin.automations/dependencies-element-value-input',
  controller: inject(
    ['$attrs', '$injector', '$scope', 'tavrinLazyLoad', 'WorkspacesAndListsLiveCache'],
    ($attrs, $injector, $scope, { makeDialog }, { listsById$ }) => {
      const { element$, expression$, report } = bindValueInput($scope, $attrs, $injector);
      const list$ = computed($scope, [element$, listsById$], ({ listId }, lists) => lists[listId], { distinctUntilChanged: true });
      const value$ = computed($scope, [expression$], getDependenciesValue);
      // Kept apart from `value$` because the references alone decide which entries to load. A new
      // tag or milestone is no reason to load them again.
      const uuids$ = distinct($scope, value$, ({ references }) => references);
      const dependencies$ = followEntries($scope, $injector, list$, uuids$);
      // Starts from the complete current value, so an edit of one part leaves the others as they
      // are. Nested parts are replaced as a whole, which is why callers pass full `references` and
      // `tags`.
      const change = (changes: Partial<DependenciesValue>) =>
        report(buildDependenciesElementValueExpression({ ...value$.getValue(), ...changes }));

      expose($scope, {
        dependencies$,
        getDependencyDialog() {
          const childList = list$.getValue();
          // These are the entries that could be loaded. One that could not be loaded is therefore
          // not excluded from the dialog.
          const excludedUUIDs = dependencies$.getValue().map(({ uuid }) => uuid);
          return childList
            ? makeDialog('tavrin.dialogs', 'SelectReferenceDialog')({ childList, excludedUUIDs, allowCreation: false })
            : null;
        },
        // `union` appends the uuid and ignores one that is already present. Nothing happens if no
        // entry was picked.
        addDependency: (entry: ListEntry | null | undefined) => entry && change({ references: union(uuids$.getValue(), [entry.uuid]) }),
        // Keep the tag, so that it is restored together with the entry.
        removeDependency: (uuid: Uuid) => change({ references: without(uuids$.getValue(), uuid) }),
        getTagDialog: (uuid: Uuid) => $injector.get('AutomationDependencyTagSettingsDialog')({ tag: value$.getValue().tags[uuid] }),
        // Copies the tags with one replaced, as the stored expression must not be changed in
        // place.
        updateDependencyTag: (uuid: Uuid, tag: DependencyTag) => change({ tags: { ...value$.getValue().tags, [uuid]: tag } }),
        isMilestone$: computed($scope, [value$], ({ milestone }) => milestone),
        toggleMilestone: () => change({ milestone: !value$.getValue().milestone }),
      });
    },
  ),
});
