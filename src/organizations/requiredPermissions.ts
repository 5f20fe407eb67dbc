/*
 * Shows elements, or sets their classes, according to the current user's permissions on a list,
 * workspace or organization. The element directive leaves an anchor in the page: a positive answer
 * from the store's stream inserts a clone with a new scope, and a negative one removes both. The
 * class directive keeps its element and toggles one class per permission. Both read ids and
 * options through readQuery at link time, so later changes of these values do not alter a running
 * query, and both end their subscriptions with the surrounding scope.
 */
import { appendEndMarker, blockOf, type Clone } from '../binding/directives/blocks';
import { onScopeEnd } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { Permission } from '../shared/roles';

/** Reads the permission query from an element, once when it is linked. */
function readQuery(scope: angular.IScope, attributes: angular.IAttributes) {
  // The ids are evaluated as expressions, so list-id="list.id" gives 3 for a list with id 3, and a
  // missing attribute gives undefined. Operator and negated are plain text: a bare negated or
  // negated="true" inverts the question, while "false" does not.
  return {
    listId: scope.$eval(attributes.listId),
    workspaceId: scope.$eval(attributes.workspaceId),
    organizationId: scope.$eval(attributes.organizationId),
    operator: attributes.operator ?? 'and',
    negated: attributes.negated === '' || attributes.negated === 'true',
  };
}

module('kelbro.access.management')
  .directive(
    'tavrinRequiredPermissions',
    inject(
      ['$animate', '$compile', 'TavrinStore', 'AuthenticationService', 'tavgularUtils'],
      ($animate, $compile, TavrinStore, AuthenticationService, utils) => ({
        restrict: 'A',
        transclude: 'element',
        // run right after `tav-if` on the same element, so that hidden elements send no permission query
        priority: 599,
        terminal: true,
        multiElement: true,
        // may be on the same element as `tav-if` and repeats
        $$tlb: true,

        link(scope, anchor, attributes, _controller, transclude) {
          // Set exactly while a clone is in the page. It makes repeated equal answers harmless and
          // gives hide the scope and nodes it has to remove.
          let shown: { scope: angular.IScope; clone: Clone } | undefined;

          const show = () =>
            transclude!((clone, childScope) => {
              appendEndMarker($compile, clone!, 'tavrinRequiredPermissions', attributes.tavrinRequiredPermissions);
              shown = { scope: childScope!, clone: clone! };
              $animate.enter(clone!, anchor.parent(), anchor);
            });

          function hide({ scope: childScope, clone }: { scope: angular.IScope; clone: Clone }) {
            shown = undefined;
            childScope.$destroy();
            $animate.leave(blockOf(clone));
          }

          const { ignorePermissionsFor } = attributes;
          const currentUserId = AuthenticationService.currentUser?.id;
          // The comparison is strict, so the expression must yield a value of the same type as the
          // id. The null check keeps an undefined result from matching a user without an id. A
          // match shows the element for good and opens no subscription.
          if (ignorePermissionsFor && currentUserId != null && scope.$eval(ignorePermissionsFor) === currentUserId) {
            show();
            return;
          }

          const query = readQuery(scope, attributes);
          // An id of 0 counts as set. With none set the element stays hidden, since no question is
          // sent.
          if (query.listId == null && query.workspaceId == null && query.organizationId == null) {
            console.error('tavrinRequiredPermissions: Either listId, workspaceId or organizationId has to be set.');
            return;
          }
          const permissions = attributes.tavrinRequiredPermissions.split(',').map((name: string) => name.trim()) as Permission[];
          const unsubscribe = TavrinStore.currentUser()
            .hasPermissionsStream({ ...query, permissions })
            .subscribe((isPermitted) =>
              utils.apply(scope, () => {
                if (isPermitted && !shown) show();
                else if (!isPermitted && shown) hide(shown);
              }),
            );
          // Bound to the outer scope, not to that of the clone: the subscription has to outlive
          // hide so that a later positive answer can show the element again.
          onScopeEnd(scope, unsubscribe);
        },
      }),
    ),
  )
  .directive(
    'tavrinClassRequiredPermissions',
    inject(['TavrinStore'], (TavrinStore) => ({
      restrict: 'A',
      link(scope, element, attributes) {
        const query = readQuery(scope, attributes);
        const classes = (scope.$eval(attributes.tavrinClassRequiredPermissions) ?? {}) as Record<Permission, string>;
        for (const [permission, className] of Object.entries(classes) as [Permission, string][]) {
          const unsubscribe = TavrinStore.currentUser()
            .hasPermissionsStream({ ...query, permissions: [permission] })
            .subscribe((isPermitted) => {
              // Passing the answer as second argument sets or removes the class instead of
              // flipping it, so a repeated true keeps it.
              element.toggleClass(className, isPermitted);
            });
          onScopeEnd(scope, unsubscribe);
        }
      },
    })),
  );
