/*
 * Keeps a badge in step with the list in `list$` and with the notification service. Both lead to
 * `update`, which builds a filter, asks the service for the count and writes text and classes
 * straight to the element. The other attributes are evaluated once at linking, so the filter keeps
 * their first values.
 */
import { isNil, omitBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { CODES, type List } from '../../shared/records';

const className = 'tavrin-ui-notification-badge';

/**
 * Shows the number of new notifications: all of them, or those for the given `workspace-id`, `list`, `list-entry-id` or
 * `activity-type`.
 */
module('tavrin.notifications').directive(
  'tavrinUiNotificationBadge',
  inject(['NotificationService'], (NotificationService) => ({
    restrict: 'E',
    replace: true,
    template: `<span class="${className}" translate-attr="::{ title: 'ENTRY_BADGE.NOTIFICATION_INFO' }"><i aria-hidden="true"></i><span></span></span>`,
    link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
      const list$ = ObservableValue<List | undefined>(scope.$eval(attributes.list));
      const [workspaceId, listEntryId, activityType] = [attributes.workspaceId, attributes.listEntryId, attributes.activityType].map(
        (expression) => scope.$eval(expression),
      );
      if (listEntryId && !list$.getValue()) {
        console.error('tavrinUiNotificationBadge: Showing notifications for a listEntry requires listId to be set');
      }
      // With `replace`, `element` is the outer span of the template, so its children are the icon
      // and the text, in this order.
      const [icon, text] = element[0].children;
      icon.className = activityType === CODES.activityTypes.COMMENT ? 'tvi tvi-comments' : 'tvi tvi-notifications-o';

      function update() {
        // Only null and undefined are dropped, so `isMuted: false` stays. Without attributes it is
        // the whole filter.
        const filter = omitBy({ listId: list$.getValue()?.id, workspaceId, listEntryId, activityType, isMuted: false }, isNil);
        const count = NotificationService.getNewNotificationsCount(filter);
        // 99 is shown as it is, 100 becomes "99+".
        text.textContent = count > 99 ? '99+' : String(count);
        element.toggleClass(`${className}--no-notifications`, count === 0).toggleClass(`${className}--has-notifications`, count > 0);
      }

      onScopeEnd(
        scope,
        list$.stream(update),
        NotificationService.onChange(() => {
          // Added here and not in `update`, so that a count drawn for the list alone does not
          // bring the animations.
          element.addClass(`${className}--with-animations`);
          update();
        }),
      );
    },
  })),
);
