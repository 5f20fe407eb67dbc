import { isAttributeTruthy, isSwitchedOn } from '../../binding/attributes';
import { onScopeEnd } from '../../binding/screen';
import { angular } from '../../framework/angular';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ListElement, ListEntry } from '../../shared/records';
import { makeCardContent } from './cardContent';
import { type CardScope, makeCardScopes } from './cardScope';
import { makeCardClicks } from './clicks';
import { keepClockRunning } from './clock';
import { makeCardImage } from './image';
import { followQueue } from './queuedActions';
import { followCardRoute, tellWhenRendered } from './rendered';
import { makeTitleEdit } from './titleEdit';

/** The entry card: see `contracts/card.ts` for what it takes and tells. */
module('tavrin.ui').directive(
  'tavrinBadge',
  inject(
    ['$injector', 'CollectionService', 'TavrinBadgeDisplay', 'TavrinBadgeEvents', 'TavrinStore', 'appConfig'],
    ($injector, CollectionService, TavrinBadgeDisplay, events, TavrinStore, appConfig) => {
      const setUp = makeCardScopes($injector);
      const drawContent = makeCardContent($injector);

      /** The fields whose values fit on the card. An empty one is not replaced by the next. */
      function chooseElements(scope: CardScope): ListElement[] {
        const listElements = scope.listElements$.getValue();
        if (!listElements) return [];
        const [list, listEntry] = [scope.list$.getValue(), scope.listEntry$.getValue()];
        const categories = TavrinStore.getEcMap();
        const isInEdition = appConfig.get('tavrinUiBadge.splitElementsFilter');
        const candidates = listElements.filter(
          (listElement) =>
            !listElement.isPrimary &&
            !categories[listElement.elementcategory]?.isStatic &&
            isInEdition?.({ list, listElement, listEntry }) !== false &&
            (!scope.splitElementsFilter || scope.splitElementsFilter({ args: { listElement, listEntry } })),
        );
        return CollectionService.getNonEmptyElements(candidates.slice(0, Math.max(0, scope.maxListElements$.getValue() - 1)), listEntry, {
          requireTimeForDate: scope.showOnlyTime,
          checkReferencesForSubentries: Boolean(scope.taskData$.getValue()),
        });
      }

      function followEntry(scope: CardScope) {
        const { cardList, listEntry$, listEntryUuid$ } = scope;
        let end = () => {};
        function update(toCurrent: (shown: ListEntry) => ListEntry) {
          const shown = listEntry$.getValue();
          const entry = toCurrent(shown);
          if (entry !== shown) listEntry$.setValue(entry);
        }
        const follow = () => {
          end();
          // a virtual occurrence shares the UUID of the entry that it repeats, and must not turn into that entry
          if (scope.isVirtualOccurrence$.getValue()) return;
          end = cardList.onEntryChanged(listEntryUuid$.getValue(), update);
        };
        follow();
        onScopeEnd(scope, listEntryUuid$.onChange(follow));
        onScopeEnd(scope, () => end());

        scope.$on(events.rerender, (_event, entry?: ListEntry) => {
          if (entry) listEntry$.setValue(entry);
          else console.warn('tavrin-badge-rerender requires a listEntry to be passed.');
        });
      }

      return {
        restrict: 'EA',
        replace: true,
        scope: {},
        templateUrl: '/templates/tavrinUi/tavrin-ui-badge',
        transclude: {
          prepend: '?tavrinBadgePrepend',
          additionalControls: '?tavrinUiListRow',
          additionalHoverButtonsRight: '?tavrinBadgeHoverButtonsRight',
        },
        controller: inject(['$scope', '$attrs', '$transclude'], function (this: unknown, $scope, $attrs, $transclude) {
          const scope = $scope as CardScope;
          setUp(scope, $attrs);
          scope.badgeController = Object.create(TavrinBadgeDisplay);
          scope.transcludePrepend = (attach: angular.ICloneAttachFunction) =>
            ($transclude as any).isSlotFilled('prepend') && $transclude(attach, undefined as any, 'prepend');
          scope.hasButtonsRight = ($transclude as any).isSlotFilled('additionalHoverButtonsRight');
          scope.transcludeAdditionalControls = (attach: angular.ICloneAttachFunction) =>
            ($transclude as any).isSlotFilled('additionalControls') && $transclude(attach, undefined as any, 'additionalControls');

          const choose = () => scope.splitElements$.setValue(chooseElements(scope));
          choose();
          for (const source of [scope.listEntry$, scope.listElements$, scope.maxListElements$, scope.taskData$]) {
            onScopeEnd(scope, source.onChange(choose));
          }
          // before the template is linked: it names them
          Object.assign(scope.badgeController, makeCardClicks({ $injector, scope }));
          scope.filesController = makeCardImage({ $injector, scope });
          scope.badgeInlineEditController = makeTitleEdit({ $injector, scope });
        }),
        link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
          const card = scope as CardScope;
          onScopeEnd(card, keepClockRunning());
          // hosts may write it with an expression in braces, which has its value only now
          card.openAsModal = isAttributeTruthy(attributes, 'openAsModal');
          card.transcludePrepend((content: JQLite) => {
            angular.element('<span class="tavrin-badge-prepend"></span>').append(content).prependTo(element);
          });
          followEntry(card);
          followQueue(card, TavrinStore);
          drawContent(card, element);
          tellWhenRendered({ scope: card, element, event: events.rendered });
          followCardRoute({ $injector, scope: card, element });

          if (!card.isOnMobile) {
            const show = () => scope.$evalAsync(() => card.hoverButtonsAreThere$.setValue(true));
            element.one('mouseenter focusin', show);
          }
          card.badgeInlineEditController.link(element, isSwitchedOn(attributes.startInEditMode));
        },
      };
    },
  ),
);
