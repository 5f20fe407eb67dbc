import { range } from 'lodash-es';
import type { ObservableValue } from '../../../binding/contracts';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { getHourLabel } from './geometry';

export interface SharedScrollTop {
  value: number;
  /** The id of the scope whose element has scrolled. */
  updatedBy?: number;
}

lazyModule('tavrin.viewModi.calendarShared')
  /** The column of hour labels. */
  .component('tavrinCalendarHoursGrid', {
    templateUrl: '/lazy-modules/tavrin.viewModi.calendarShared/hours-grid',
    controller: inject(
      ['$attrs', '$scope', 'AuthenticationService', 'tavgularComponentBindings'],
      ($attrs, $scope, AuthenticationService, tavgularComponentBindings) => {
        const { width = 60, height = 60 } = tavgularComponentBindings<{ width?: number; height?: number }>($scope, $attrs, {
          width: '?*',
          height: '?*',
        });
        const timeFormat$ = computed(
          $scope,
          [AuthenticationService.currentUser$],
          () => AuthenticationService.getUserSettings().timeFormat,
        );
        expose($scope, {
          rowStyle: { width: `${width}px`, height: `${height}px` },
          labels$: computed($scope, [timeFormat$], (format) =>
            range(25).map((hour) => (hour % 24 === 0 ? '' : getHourLabel(hour, format))),
          ),
        });
      },
    ),
  })
  /** Keeps all scroll containers that are bound to one observable at the same vertical offset. */
  .directive(
    'tavrinSyncVerticalScroll',
    inject([], () => ({
      restrict: 'A',
      scope: true,
      link(scope: angular.IScope, [element]: JQLite, attributes: angular.IAttributes) {
        const scrollTop$: ObservableValue<SharedScrollTop> = scope.$eval(attributes.tavrinSyncVerticalScroll);
        /** Compare offsets instead of using a flag. A flag would swallow the user's next scroll if setting the offset fires no event. */
        let ownOffset: number | undefined;

        function onScroll() {
          const isEcho = element.scrollTop === ownOffset;
          ownOffset = undefined;
          if (!isEcho) scrollTop$.setValue({ value: element.scrollTop, updatedBy: scope.$id });
        }

        element.addEventListener('scroll', onScroll, { passive: true });
        onScopeEnd(
          scope,
          () => element.removeEventListener('scroll', onScroll),
          scrollTop$.onChange(({ value, updatedBy }) => {
            if (updatedBy === scope.$id) return;
            element.scrollTop = value;
            ownOffset = element.scrollTop;
          }),
        );
      },
    })),
  );
