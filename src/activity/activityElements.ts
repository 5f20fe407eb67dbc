import type { ReadOnlyObservableValue } from '../binding/contracts';
import { computed, expose, onScopeEnd } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { TavrinControlsShared } from '../shared/constants';
import type { Activity } from '../shared/records';
import type { ChatInput } from './contracts';

interface ActivityBindings {
  activity$: ReadOnlyObservableValue<Activity | undefined>;
  chatInputLogic: ChatInput;
  dialogContainerKey?: string;
  showFullActivity: boolean;
  hideActivityTimestamps$: ReadOnlyObservableValue<boolean | undefined>;
}

const comment = TavrinControlsShared.activityTypes.TYPE.COMMENT;

module('kelbro.activity')
  /** Shows a comment or a change: `<div tavrin-ui-activity activity="activity$">`. */
  .directive(
    'tavrinUiActivity',
    inject(['$compile', 'tavgularBindings'], ($compile, tavgularBindings) => ({
      restrict: 'EA',
      link(scope, element, attributes) {
        const { showFullActivity, ...bindings } = tavgularBindings<ActivityBindings>(scope, attributes, {
          activity$: '$',
          chatInputLogic: '*',
          dialogContainerKey: '?*',
          showFullActivity: '!',
          hideActivityTimestamps$: '$',
        });
        const values = showFullActivity ? { ...bindings, showFullActivity } : bindings;

        let drawn: angular.IScope | undefined;
        const isComment$ = computed(scope, [bindings.activity$], (activity?: Activity) => activity?.type === comment);
        onScopeEnd(
          scope,
          isComment$.stream((isComment: boolean) => {
            drawn?.$destroy();
            const component = isComment ? 'tavrin-activity-comment' : 'tavrin-system-activity';
            const next = Object.assign(scope.$new(), { component, values });
            drawn = next;
            element.html('<tavrin-dynamic-component component="component" attributes="values"></tavrin-dynamic-component>');
            $compile(element.contents())(next);
          }),
        );
      },
    })),
  )

  /** Shows the author of an activity: a person, an automation or an integration. */
  .component('tavrinActivityUserProfile', {
    template: `<tavrin-user-profile class="tavrin-activity-user-profile" tav-if="activity$.userId" user="user$" image-width="28"></tavrin-user-profile
      ><tavrin-resource-icon class="tavrin-activity-user-profile" tav-if="!activity$.userId" resource="provider$"></tavrin-resource-icon>`,
    controller: inject(
      ['$attrs', '$scope', 'TavrinActivityService', 'tavgularComponentBindings'],
      ($attrs, $scope, TavrinActivityService, tavgularComponentBindings) => {
        const { activity$ } = tavgularComponentBindings<{ activity$: ReadOnlyObservableValue<Activity | null> }>($scope, $attrs, {
          activity$: '<',
        });
        expose($scope, {
          activity$,
          user$: computed($scope, [activity$], (activity: Activity | null) =>
            activity?.userId ? TavrinActivityService.getActivityUser(activity) : null,
          ),
          provider$: computed($scope, [activity$], (activity: Activity | null) =>
            activity && !activity.userId ? TavrinActivityService.getActivityProviderForResourceIcon(activity) : null,
          ),
        });
      },
    ),
  })

  .component('tavrinUserActivityDropdown', {
    templateUrl: '/templates/shared/tavrin-user-activity-dropdown',
    controller: inject(['$scope', 'tavrinLazyLoad'], ($scope, tavrinLazyLoad) => {
      expose($scope, { UserActivitiesDialog: tavrinLazyLoad.makeDialog('tavrin.dialogs', 'UserActivitiesDialog') });
    }),
  });
