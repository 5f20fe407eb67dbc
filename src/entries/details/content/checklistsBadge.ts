/*
 * Writes a single percentage for the items of all checklists of an entry into its element, first
 * when linked and again whenever the change event carries an entry with the same uuid.
 */
import { onScopeEnd } from '../../../binding/scopeEnd';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { ListEntry } from '../../../shared/records';
import { getPercentageOfItems } from './checklistProgress';

/** Shows the progress of all checklists of an entry, and keeps it up to date. */
lazyModule('tavrin.collection.entry').directive(
  'tavrinChecklistsBadge',
  inject(['$rootScope'], ($rootScope) => ({
    restrict: 'A',
    link(scope: angular.IScope, element: JQLite, { listEntry }: angular.IAttributes) {
      const entry: ListEntry = scope.$eval(listEntry);
      const show = ({ checklists }: ListEntry) => {
        // All checklists are pooled before the percentage is taken: lists of 1 and 3 items count
        // as 4 items. Without items the text is empty.
        const items = (checklists ?? []).flatMap((checklist) => checklist.items);
        element.text(items.length ? `${getPercentageOfItems(items)}%` : '');
      };
      show(entry);
      onScopeEnd(
        scope,
        $rootScope.$on('tavrin-collection-listentries-changed', (_event, entries: readonly ListEntry[] = []) => {
          const changed = entries.find(({ uuid }) => uuid === entry.uuid);
          if (changed) show(changed);
        }),
      );
    },
  })),
);
