/*
 * Lifts a card out of the page into an overlay while its title is edited, and puts it back when
 * the component's scope ends. The controller reads the bindings, takes the editor handle from the
 * card's element and offers the actions and tag data to the template. Once the template is linked,
 * `$postLink` moves the card, directs keys to the title and keeps the card and its actions in
 * place. The editor's keep-open setting is shared by these steps: it is switched on while the
 * focus may leave the title and off again afterwards.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { List, ListEntry, UserSettings, UserTag } from '../../shared/records';
import type { InlineEditHandle } from '../../ui/contracts';
import { makeCardActions } from './cardActions';
import { placeActions } from './placeActions';

interface Bindings {
  list: List;
  listEntry: ListEntry;
  badgeDomElement: JQLite;
  transcludeAdditionalControls: (attach: angular.ICloneAttachFunction) => unknown;
  userTags$: ReadOnlyObservableValue<UserTag[]>;
  userTagsAddon$: ReadOnlyObservableValue<{ key: keyof UserSettings } | undefined>;
}

/**
 * Smallest distance in pixels between the lifted card and the edges of the window.
 */
const margin = 15;

/** Moves the card into the container, at the same position in the window. */
function liftCard(card: HTMLElement, container: HTMLElement) {
  // Measured before the card moves, because afterwards its position depends on the container.
  const { top, left, width, height } = card.getBoundingClientRect();
  // In a window 1000 pixels wide, a card 1200 wide at left -20 gets left 15 and width 970.
  Object.assign(container.style, {
    top: `${Math.max(top, margin)}px`,
    left: `${Math.max(left, margin)}px`,
    width: `${Math.min(width, innerWidth - 2 * margin)}px`,
    height: `${Math.min(height, innerHeight - 2 * margin)}px`,
  });
  // Holds the card's place in the page, so that the content below does not move up and `putBack`
  // knows where the card belongs.
  const placeholder = document.createElement('div');
  card.after(placeholder);
  container.append(card);
  Object.assign(placeholder.style, { width: `${card.offsetWidth}px`, height: `${card.offsetHeight}px` });
  let last = placeholder.getBoundingClientRect().top;
  // The offset between the card's original top and the placeholder, which `followPlace` preserves.
  const distance = top - last;
  return {
    putBack: () => placeholder.replaceWith(card),
    /** Follows the card's original position, since content above it can be added or removed. Returns whether the card has moved. */
    followPlace() {
      // If the placeholder has left the page, its position means nothing, so the card stays where
      // it is.
      const current = placeholder.isConnected ? placeholder.getBoundingClientRect().top : last;
      if (current === last) return false;
      last = current;
      // With a distance of 0, a card 100 pixels high and a window of 800, a placeholder that moves
      // from 200 to 250 takes the card to 250, but no position goes beyond 685.
      container.style.top = `${Math.max(Math.min(current + distance, innerHeight - height - margin), margin)}px`;
      return true;
    },
  };
}

/** Shows a card above the page while its title is edited, with the actions of its entry beside it. */
module('tavrin.ui').component('tavrinBadgeEditShadow', {
  templateUrl: '/templates/viewModi/badge/badge-edit-shadow',
  controllerAs: 'badgeEditShadowController',
  controller: inject(
    ['$attrs', '$element', '$injector', '$scope', 'TavrinBadgeEditShadowInterface', 'tavgularComponentBindings'],
    function (this: angular.IComponentController, $attrs, $element, $injector, $scope, { classes, events }, tavgularComponentBindings) {
      const { list, listEntry, badgeDomElement, transcludeAdditionalControls, userTags$, userTagsAddon$ } =
        tavgularComponentBindings<Bindings>($scope, $attrs, {
          list: '*',
          listEntry: '*',
          badgeDomElement: '*',
          transcludeAdditionalControls: '*',
          userTags$: '<',
          userTagsAddon$: '<',
        });
      const [overlay, card] = [$element[0], badgeDomElement[0]];
      // The handle is read once, so the card's inline editor must exist before this component is
      // created.
      const editor: InlineEditHandle = badgeDomElement.find('[tavrin-inline-edit]').data('tavrinInlineEditApi');
      const subscriptions = $injector.get('SubscriptionService');
      const userTags = $injector.get('TavrinUserTagsService');

      function endTitleEdit() {
        // A mouse press on the actions may have set this, so it is released before the edit ends.
        editor.setKeepOpen(false);
        editor.end();
      }

      const userIsSubscribedToEntry$ = ObservableValue(false);
      function checkSubscription() {
        // Entries without an id and deprecated ones are not looked up, so the value stays false
        // for them. A failed request is logged and leaves the last value.
        if (listEntry.deprecated_at || !listEntry.id) return;
        subscriptions
          .isUserSubscribedToEntry(list.id, listEntry.id)
          .then(userIsSubscribedToEntry$.setValue, (error) => console.info(error));
      }
      checkSubscription();
      onScopeEnd($scope, subscriptions.onChange(checkSubscription));

      Object.assign(this, makeCardActions({ $injector, list, listEntry, endTitleEdit }), {
        list,
        listEntry,
        userTags$,
        userIsSubscribedToEntry$,
        userTagsAddonSettings$: computed(
          $scope,
          [$injector.get('AuthenticationService').userSettings$, userTagsAddon$],
          (settings, addon) => addon && settings[addon.key],
        ),
        appSupportsMovingEntries: $injector.get('appConfig').get('supportsMovingEntriesBetweenLists'),
        iconForAssignedTag: userTags.getIconForAssignedTag(),
        iconForUnassignedTag: userTags.getIconForUnassignedTag(),
      });
      overlay.setAttribute('keep-dialogs-open-on-click', '');

      /** Directs typing to the title, even if the last click has moved the focus elsewhere. */
      function followInput(actions: HTMLElement) {
        const keys = $injector.get('TavrinGlobalEventService');
        // One signal removes all the listeners below. Those on the window and the card would
        // otherwise remain after the overlay has gone.
        const listeners = new AbortController();
        const { signal } = listeners;
        // pasting without a key press is handled by the editor, which removes the formatting
        keys.requestExclusiveKeyListenerAccess(events.namespace, ({ key }) => Boolean(key) && key !== 'Enter' && key !== 'Escape');

        function onKeyDown(event: KeyboardEvent) {
          const hasKeys = keys.hasKeyListenerAccess(events.namespace, event) || editor.hasKeyListenerAccess(event);
          const input = editor.getInputElement();
          // If the title has the focus already, the key reaches it without help.
          if (!hasKeys || !input || document.activeElement === input[0]) return;
          // Moving the focus during `keydown` lets the typed character arrive in the title.
          editor.focus();
          if (event.key === 'Escape') editor.abort();
          if (event.key !== 'Enter') return;
          event.preventDefault();
          endTitleEdit();
        }
        window.addEventListener('keydown', onKeyDown, { signal });
        // Pressing the mouse on an action takes the focus from the title, which must not end the
        // edit. Focus that returns to the card lifts the hold again.
        actions.addEventListener('mousedown', () => editor.setKeepOpen(true), { signal });
        card.addEventListener('focusin', () => editor.setKeepOpen(false), { signal });
        // Presses on the card or the actions bubble up with another target, so only the bare
        // background ends the edit.
        overlay.addEventListener('mousedown', ({ target }) => target === overlay && endTitleEdit(), { signal });
        // save the title before the action runs, so that a duplicate gets the new one
        const onClick = ({ target }: Event) => (target as Element).closest('[close-inline-edit-on-click]') && endTitleEdit();
        // In the capture phase this listener runs before those on the clicked action itself.
        overlay.addEventListener('click', onClick, { signal, capture: true });
        onScopeEnd($scope, () => {
          listeners.abort();
          keys.releaseExclusiveKeyListenerAccess(events.namespace);
        });
      }

      this.$postLink = () => {
        // Available only now, since the template's elements are not yet linked while the
        // controller is being constructed.
        const [actions] = $element.find(`.${classes.controlsList}`);
        const container = document.createElement('div');
        container.className = classes.badgeContainer;
        overlay.prepend(container);
        // moving an element removes its focus, which would end the edit
        editor.setKeepOpen(true);
        const lifted = liftCard(card, container);
        editor.focus();
        editor.setKeepOpen(false);
        followInput(actions);

        function moveActions() {
          // For a card 300 wide at left 100 and actions 200 wide, a window of 1000 gives left 405,
          // beside the card. In a window of 600 they do not fit there, so they get left 200, above
          // or below it.
          const { top, left } = placeActions(card.getBoundingClientRect(), actions.getBoundingClientRect(), {
            width: innerWidth,
            height: innerHeight,
          });
          Object.assign(actions.style, { top: `${top}px`, left: `${left}px` });
        }
        // the rows appear one by one as their permissions are loaded
        const sizes = new ResizeObserver(moveActions);
        // The observer also reports once when it starts, which gives the actions their first
        // position.
        sizes.observe(actions);
        // Page content can shift without any event, so the position is checked in each frame.
        // `nextFrame` holds the latest request, so the loop can be cancelled at any time.
        let nextFrame = requestAnimationFrame(function follow() {
          if (lifted.followPlace()) moveActions();
          nextFrame = requestAnimationFrame(follow);
        });
        // Animation frames run outside AngularJS, so the added rows need `$apply` to be rendered.
        const frame = requestAnimationFrame(() =>
          $scope.$apply(() =>
            transcludeAdditionalControls((rows, scope) => {
              if (rows) $element.find('.tavrin-ui-list__rows').first().prepend(rows);
              // Ends the scope that came with the rows together with this component.
              onScopeEnd($scope, () => scope?.$destroy());
            }),
          ),
        );
        // Undoes what `$postLink` has started. If `nextFrame` were not cancelled, the loop would
        // continue after the overlay is gone.
        onScopeEnd($scope, lifted.putBack, () => {
          cancelAnimationFrame(frame);
          cancelAnimationFrame(nextFrame);
          sizes.disconnect();
          editor.setKeepOpen(false);
          actions.remove();
        });
      };
    },
  ),
});
