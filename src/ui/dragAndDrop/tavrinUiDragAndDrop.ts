/*
 * Containers with the same group name and scope share one drake, the object that runs their drags.
 * The first container creates it and sets up the group's listeners, and later ones add their
 * element and array to it. Setup waits until the array exists, or for a later step of the digest
 * if the container has no array. An element leaves the group when it is destroyed, and the group
 * itself ends with its scope.
 */
import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import type { DragAndDropConfiguration, DragOptions, Drake } from '../contracts';
import { cancelOnEscape } from './escape';
import { replaceModel, setOffset } from './models';

/**
 * An attribute without a value counts as on, so dnd-disabled="" disables a container while "false"
 * or a missing attribute does not.
 */
const isOn = (value: string | null) => value !== null && value !== 'false';

/** Makes an element a container of a named group. Its items can be dragged by their handles within the group. */
module('tavrin.ui').directive(
  'tavrinUiDragAndDrop',
  inject(
    [
      '$rootScope',
      'EventKeyCodes',
      'makeDrake',
      'TavrinGlobalEventService',
      'TavrinMobileHapticFeedbackService',
      'TavrinUiDragAndDropInterface',
      'TavrinUiDragAndDropScrollInterface',
      'TavrinUiDragAndDropService',
      'tavgularParseExpression',
      'tavrinIsOnMobile',
      'tavrinIsOnTouchScreen',
      'utils',
    ],
    (
      $rootScope,
      keys,
      makeDrake,
      events,
      TavrinMobileHapticFeedbackService,
      { classes, attributes: names, data, events: { namespace } },
      { events: scrolling },
      TavrinUiDragAndDropService,
      parseExpression,
      tavrinIsOnMobile,
      tavrinIsOnTouchScreen,
      utils,
    ) => {
      /** An empty copy of each container, next to it. The floating copy is placed there, so that it gets the same styles as the item. */
      const mirrorPlaces = new WeakMap<Element, Element>();

      function completeOptions({ name, options = {} }: DragAndDropConfiguration): DragOptions {
        // A press on a child of a handle counts too, because the search goes up from the pressed
        // element. For the same reason, a handle set to "false" inside another handle still leads
        // to the outer one.
        const handle = `[${name}-${names.itemHandle}]:not([${name}-${names.itemHandle}="false"])`;
        const completed: DragOptions = {
          // This stands before the caller's options, so a caller can replace it.
          invalid: (_item, pressed) => !pressed.closest(handle),
          ...options,
          // This stands after the caller's options, so a caller's own moves can refuse more drags
          // but cannot lift the first two checks. The disabled attribute is read on every call and
          // may change at any time.
          moves: (item, source, pressed, sibling) =>
            !item.closest('.tavrin-ui-swipe-menu-container') &&
            !isOn(source.getAttribute('dnd-disabled')) &&
            (options.moves?.(item, source, pressed, sibling) ?? true),
        };
        // What counts is whether the key is present, not its value. join makes the same check
        // before it creates a place, and the two must agree, or the lookup finds nothing.
        if (!('mirrorContainer' in options)) completed.mirrorContainer = (source) => mirrorPlaces.get(source);
        else if (!options.mirrorContainer) {
          console.warn(
            'TavrinUiDragAndDrop Warning:',
            'You passed an invalid mirrorContainer:',
            options.mirrorContainer,
            '. Default mirrorContainer was used instead (document.body).',
          );
        }
        return completed;
      }

      function scrollNearEdges(drake: Drake, inProgressClass?: string) {
        let current: JQLite | undefined;
        // Clearing current makes a second call harmless, for example when dragend comes with no
        // container entered.
        const end = () => {
          current?.trigger(scrolling.end, [inProgressClass]);
          current = undefined;
        };
        drake.on('over', (_item, container) => {
          end();
          current = jQuery(container);
          // Scroll areas receive the class as their parameters. A string has no direction, so
          // their own attribute decides which way they scroll.
          current.trigger(scrolling.start, [inProgressClass]);
        });
        drake.on('dragend', end);
      }

      /** Sets up the listeners that a group of containers needs only once. */
      function setUpBag(dndScope: angular.IScope, configuration: DragAndDropConfiguration, drake: Drake) {
        const { name = '', on = {}, inProgressClass = '', dragAndDropScrolling = true } = configuration;
        const useTimeout = !tavrinIsOnTouchScreen;
        const endKeys = cancelOnEscape({ drake, identifier: namespace, events, keys, useTimeout });
        drake.on('drag', () => void jQuery(document.body).addClass(inProgressClass));
        drake.on('dragend', () => void jQuery(document.body).removeClass(inProgressClass));
        if (dragAndDropScrolling) scrollNearEdges(drake, inProgressClass);
        if (tavrinIsOnTouchScreen) {
          drake.on('drag', (item) => void jQuery(item).trigger('tavrin-mobile-drag-and-drop:start'));
          drake.on('dragend', (item) => void jQuery(item).trigger('tavrin-mobile-drag-and-drop:end'));
        }
        if (TavrinMobileHapticFeedbackService.isSupported()) {
          drake.on('shadow', () => TavrinMobileHapticFeedbackService.triggerSelection());
        }
        // A key such as drop in the group tasks listens for tasks.drop.
        for (const [event, listener] of Object.entries(on)) dndScope.$on(`${name}.${event}`, listener);

        // wait until the router has finished
        const endRouting = $rootScope.$on('$stateChangeSuccess', () => setTimeout(() => drake.cancel(true)));
        // The group's entry, the key listener and the root scope listener are not tied to this
        // scope, so they have to be ended by hand.
        onScopeEnd(dndScope, () => {
          TavrinUiDragAndDropService.destroy(dndScope, name);
          endKeys();
          endRouting();
        });
      }

      return {
        restrict: 'A',
        link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
          const [container] = element;
          const readModel = () => scope.$eval(parseExpression(attributes.dndModel).expression);
          // Setup may come long after linking. An element destroyed before that must not join,
          // because its $destroy event has passed and nothing would take it out again.
          let isGone = false;

          function join(model?: unknown[]) {
            // Groups are looked up by scope and name, so containers in different scopes can share
            // a group by naming a common scope here.
            const dndScope: angular.IScope = scope.$eval(attributes.dndScope) ?? scope;
            const given = dndScope.$eval(attributes.tavrinUiDragAndDrop) ?? {};
            const configuration: DragAndDropConfiguration = typeof given === 'string' ? { name: given } : given;
            const { name = '' } = configuration;

            if (!('mirrorContainer' in (configuration.options ?? {}))) {
              // Cloning without an argument copies the element and its attributes but not its
              // children. The id has to go, as it would otherwise occur twice in the page.
              const place = container.cloneNode() as HTMLElement;
              place.removeAttribute('id');
              place.classList.add(classes.mirrorContainer);
              container.parentElement?.append(place);
              mirrorPlaces.set(container, place);
            }
            element.addClass(classes.container).data(data.scope, dndScope);
            // A function is stored instead of a number, so a later change of the offset takes
            // effect. A missing value counts as 0.
            if (model && attributes.dndModelOffset) setOffset(model, () => scope.$eval(attributes.dndModelOffset) || 0);

            let bag = TavrinUiDragAndDropService.find(dndScope, name);
            if (bag) {
              // A container and its array must keep the same index in both lists, so they are
              // added together here and removed together on $destroy.
              bag.drake.containers.push(container);
              if (model) bag.drake.models?.push(model);
            } else {
              const drake = makeDrake([container], completeOptions(configuration));
              if (model) drake.models = [model];
              bag = TavrinUiDragAndDropService.add(dndScope, name, drake);
              setUpBag(dndScope, configuration, drake);
            }
            return bag.drake;
          }

          function setUp(model?: unknown[]) {
            const drake = join(model);
            // An array that becomes undefined is ignored, and the drake keeps the previous one.
            if (model) scope.$watch(readModel, (next?: unknown[]) => next && replaceModel(drake, container, next));
            if (tavrinIsOnMobile) {
              // a long press starts a drag instead of opening the context menu
              element.on('contextmenu', (event) => {
                if (!utils.isTextContextMenuEvent(event)) event.preventDefault();
              });
            }
            element.on('$destroy', () => {
              const index = drake.containers.indexOf(container);
              // The index is looked up at this moment because earlier removals shift it. Without
              // the check, splice(-1, 1) would remove the last container of the group.
              if (index !== -1) {
                drake.containers.splice(index, 1);
                drake.models?.splice(index, 1);
              }
              mirrorPlaces.get(container)?.remove();
            });
          }

          element.on('$destroy', () => {
            isGone = true;
          });
          if (!attributes.dndModel) {
            // controllers may put the configuration on their scope after the template is linked
            scope.$evalAsync(() => !isGone && setUp());
            return;
          }
          // This watch ends itself at the first array, so setUp runs once. Later arrays reach the
          // drake through the watch in setUp.
          const endWaiting = scope.$watch(readModel, (model?: unknown[]) => {
            if (!model || isGone) return;
            endWaiting();
            setUp(model);
          });
        },
      };
    },
  ),
);
