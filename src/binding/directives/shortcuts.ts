import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import type { ShortcutMatcher } from '../../ui/contracts';
import { onScopeEnd } from '../screen';

/** Lets directives on the same element as `tavrin-shortcuts` check whether a key belongs to this view. */
export type ShortcutsController = Pick<ShortcutMatcher, 'hasKeyListenerAccess'>;

/**
 * Registers the keyboard shortcuts of a view. The newest view handles the keys that it knows, and all others are passed to the views
 * below it.
 */
module('tavrin.shortcut').directive(
  'tavrinShortcuts',
  inject([], () => ({
    restrict: 'A',
    controller: inject(
      ['$attrs', '$scope', 'TavrinShortcutLogic'],
      function (this: ShortcutsController, $attrs, $scope, TavrinShortcutLogic) {
        const matcher = TavrinShortcutLogic(
          $scope.$id,
          () => $scope.$eval($attrs.getShortcutScope),
          () => $scope.$eval($attrs.shouldPropagateEventsFurther) ?? true,
          (shortcutAction, event) => $scope.$eval($attrs.onShortcut, { shortcutAction, event }),
          (type) => $scope.$eval($attrs.isShortcutAvailable, { type }) ?? true,
        );
        this.hasKeyListenerAccess = matcher.hasKeyListenerAccess;

        const keydown = `keydown.${$scope.$id}.shortcuts`;
        matcher.requestExclusiveKeyAccess();
        jQuery(window).on(keydown, matcher.handleKey);
        onScopeEnd($scope, () => {
          jQuery(window).off(keydown);
          matcher.releaseExclusiveKeyAccess();
        });
      },
    ),
  })),
);
