/*
 * Lets users be dragged from marked images onto marked targets. A source carries the user's id in
 * an attribute, and the directive on the body reads it after a drop, loads that user and triggers
 * an event on the target. The target's handler then evaluates its expression with the loaded user.
 * A shared flag tells whether a drag is running and decides which elements count as containers.
 */
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import { onScopeEnd } from '../scopeEnd';

const classes = {
  sourceContainer: 'tavrin-user-dnd-source-container',
  target: 'tavrin-user-dnd-target',
  over: 'tavrin-user-dnd-over',
  shadow: 'tavrin-user-dnd-shadow',
};
const keyAccess = 'tavrinUserDnd';

module('kelbro.utils')
  /** A user's profile image that can be dragged onto anything that accepts users. Its value is the user's id. */
  .directive(
    'tavrinUserDndSource',
    inject([], () => ({
      restrict: 'A',
      link(scope, element, attributes) {
        element.parent().addClass(classes.sourceContainer);
        // This attribute makes the element draggable, and the drop handler reads the id from it.
        // The expression is evaluated once, at linking.
        element.attr('user-id', scope.$eval(attributes.tavrinUserDndSource));
      },
    })),
  )

  /** Accepts dragged users. The expression receives each one as `user`. */
  .directive(
    'tavrinUserDndTarget',
    inject([], () => ({
      restrict: 'A',
      link(scope, element, attributes) {
        if (!attributes.tavrinUserDndTarget) {
          console.warn('tavrinUserDndTarget: Callback is required');
          return;
        }
        element.addClass(classes.target);
        // The drop handler passes the loaded user as the extra argument of the event.
        element.on('tavrin-assign-user', (_event: unknown, user: unknown) => scope.$eval(attributes.tavrinUserDndTarget, { user }));
      },
    })),
  )

  /** An attribute of the body that lets users drag people to the places where they can be assigned. */
  .directive(
    'tavrinUserDnd',
    inject(
      ['$injector', 'EventKeyCodes', 'TavrinGlobalEventService', 'tavrinIsOnMobile'],
      ($injector, EventKeyCodes, TavrinGlobalEventService, tavrinIsOnMobile) => ({
        restrict: 'A',
        link(scope, element) {
          if (tavrinIsOnMobile) return;
          // Switches the containers between the two phases: sources before a drag, targets during
          // it.
          let isDragging = false;

          const drake = $injector.get('makeDrake')([], {
            mirrorContainer: element[0],
            copy: true,
            direction: 'vertical',
            revertOnSpill: true,
            removeOnSpill: false,
            ignoreInputTextSelection: true,
            accepts: () => true,
            invalid: () => false,
            moves: (item) => item.hasAttribute('user-id'),
            // Asked about elements as the pointer meets them, so containers that are added to the
            // page later work without being registered.
            isContainer: (candidate) => candidate.classList.contains(isDragging ? classes.target : classes.sourceContainer),
          });

          function cancelOnEscape(event: JQuery.TriggeredEvent) {
            const isEscape = event.keyCode === EventKeyCodes.ESC;
            // Escape cancels the drag only while this feature has access to the keys, so a view
            // that has taken them over keeps its own Escape.
            if (isEscape && TavrinGlobalEventService.hasKeyListenerAccess(keyAccess, event)) drake.cancel(true);
          }
          // Also runs when the scope ends, so that an unfinished drag leaves neither the key
          // access nor the key handler behind.
          function endDrag() {
            isDragging = false;
            TavrinGlobalEventService.releaseExclusiveKeyListenerAccess(keyAccess);
            element.off('keydown', cancelOnEscape);
          }
          function clearTarget() {
            element.find(`.${classes.shadow}`).remove();
            jQuery(`.${classes.over}`).removeClass(classes.over);
          }

          drake
            .on('drag', () => {
              isDragging = true;
              TavrinGlobalEventService.requestExclusiveKeyListenerAccess(keyAccess);
              element.on('keydown', cancelOnEscape);
            })
            .on('dragend', endDrag)
            .on('over', (_copy: Element, container: Element, source: Element) => {
              // Clears the mark of the previous target first, so that only one container is
              // highlighted.
              clearTarget();
              container.classList.add(classes.over);
              // A container that already holds the dragged element is highlighted but gets no
              // placeholder.
              if (container.contains(source)) return;
              const shadow = document.createElement('div');
              shadow.className = classes.shadow;
              container.append(shadow);
            })
            .on('out', clearTarget)
            .on('drop', (copy: Element, target: HTMLElement) => {
              // An attribute of `42` gives the number 42. The id has to be read from the copy,
              // because that is the element that was dropped.
              const id = Number.parseInt(copy.getAttribute('user-id') ?? '', 10);
              // The drop has put the copy into the target. Only its id is needed, and the target's
              // own binding shows the result.
              copy.remove();
              $injector
                .get('TavrinStore')
                .user({ id })
                .load()
                .then(
                  (user) => void jQuery(target).trigger('tavrin-assign-user', [user]),
                  () => {}, // the drop target shows that nobody was assigned
                );
            });

          // keep the browser from dragging the image itself
          element.on('dragstart', '.picture', (event: Event) => event.preventDefault());
          onScopeEnd(scope, () => {
            endDrag();
            drake.destroy();
          });
        },
      }),
    ),
  );
