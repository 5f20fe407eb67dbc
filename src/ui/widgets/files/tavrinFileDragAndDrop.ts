/*
 * Turns the browser's drag events on an element, or on its parent, into a call with the dropped
 * files. Entering and leaving set an observable, which can belong to the caller and which also
 * shows or hides the optional overlay. A drop resets that observable, sorts out folders and empty
 * files with a message, and passes on the rest. All handlers end with the scope.
 */
import type { ObservableValue as Observable } from '../../../binding/contracts';
import { inDigest } from '../../../binding/digest';
import { startAttempt } from '../../../binding/failureToast';
import { ObservableValue } from '../../../binding/observableValue';
import { onScopeEnd } from '../../../binding/screen';
import { angular } from '../../../framework/angular';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';

interface Bindings {
  onFilesDropped: (locals: object) => unknown;
  filesDraggedOver$?: Observable<boolean>;
  addOverlay: boolean;
  attachToParent: boolean;
}

/** Accepts files that are dropped from outside of the browser. */
module('tavrin.ui').directive(
  'tavrinFileDragAndDrop',
  inject(
    ['$translate', '$injector', 'globals', 'tavgularBindings', 'utils'],
    ($translate, $injector, { isMobileApp }, tavgularBindings, utils) => ({
      restrict: 'A',
      link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
        if (isMobileApp) return;
        const { onFilesDropped, addOverlay, attachToParent, ...given } = tavgularBindings<Bindings>(scope, attributes, {
          onFilesDropped: '&',
          filesDraggedOver$: '?=',
          addOverlay: '!',
          attachToParent: '!',
        });
        const isDraggedOver$ = given.filesDraggedOver$ ?? ObservableValue(false);
        const target = attachToParent ? element.parent() : element;
        // The names contain the scope id, so the cleanup can remove these handlers without
        // touching others on the same target, which may be a parent shared with other code.
        const names = utils.getNamespaceEventsFn(`tavrinFileDragAndDrop${scope.$id}`);

        const dataOf = (event: JQuery.Event | JQueryEventObject) =>
          ((event as JQuery.TriggeredEvent).originalEvent as DragEvent).dataTransfer;
        /** Pointer events are also triggered for child elements of the target. */
        const isInside = (event: JQuery.Event | JQueryEventObject) => {
          // The other element of the move: the one that was left on dragenter, the one that is
          // entered on dragleave. If it lies within the target, the pointer has only moved between
          // children and the state must stay, otherwise the overlay would flicker. It is null
          // outside of the window, which counts as outside.
          const { relatedTarget } = (event as JQuery.TriggeredEvent).originalEvent as DragEvent;
          return relatedTarget instanceof Node && target[0].contains(relatedTarget);
        };
        const setDraggedOver = (isOver: boolean) => inDigest(scope, () => isDraggedOver$.setValue(isOver));

        target.on(names('dragenter'), (event) => {
          // Dragged text or links do not have this type and leave the state false.
          if (!isInside(event)) setDraggedOver(Boolean(dataOf(event)?.types.includes('Files')));
        });
        target.on(names('dragleave'), (event) => {
          if (!isInside(event)) setDraggedOver(false);
        });
        target.on(names('drop'), (event) => {
          // A drop is not followed by dragleave, so the state has to be reset here.
          setDraggedOver(false);
          const dropped = [...(dataOf(event)?.files ?? [])];
          // depending on the operating system, the size of a folder is 0 or that of its directory entry
          const items = [...(dataOf(event)?.items ?? [])].filter(({ kind }) => kind === 'file');
          // Items of the kind file are in the same order as the files, so they are matched by
          // index. A folder with a size of 4096 passes the first check and is found by the second.
          const files = dropped.filter(({ size }, index) => size > 0 && !items[index]?.webkitGetAsEntry()?.isDirectory);
          const tellFailure = startAttempt($injector, {
            title: $translate.instant('FILES.UPLOAD.SOME_FILES_COULD_NOT_BE_UPLOADED'),
            textId: 'FILES.UPLOAD.EMPTY_FILES_DROP_ERROR',
          });
          // With three dropped files of which one is empty, the message appears and the other two
          // are still passed on.
          if (files.length < dropped.length) tellFailure();
          // otherwise the browser would open the files
          if (dropped.length > 0) event.preventDefault();
          // Comes after preventDefault, so that a drop of nothing but folders is not opened by the
          // browser either.
          if (files.length === 0) return;
          inDigest(scope, () => onFilesDropped({ files }));
        });

        let overlay: JQLite | undefined;
        function showOverlay(isShown: boolean) {
          // Removes the previous overlay first, so repeated values do not add a second one.
          overlay?.remove();
          overlay = undefined;
          if (!isShown) return;
          // covers the visible part of the target, regardless of its scroll position
          overlay = angular
            .element(
              '<div class="tavrin-file-drag-and-drop__overlay"><i class="tvi tvi-upload-to-cloud-o" aria-hidden="true"></i><span></span></div>',
            )
            .css({ top: target[0].scrollTop, bottom: 'auto', height: target[0].clientHeight }) as JQLite;
          overlay.children('span').text($translate.instant('FILES.UPLOAD.DROP_FILES_HERE'));
          // The overlay is placed relative to its nearest positioned ancestor, which has to be the
          // target.
          if (target.css('position') === 'static') target.css('position', 'relative');
          target.prepend(overlay);
        }
        const endOverlay = addOverlay ? isDraggedOver$.stream(showOverlay) : () => {};

        // Stops following before the overlay is removed, so it cannot be shown again. The
        // observable may belong to the caller and outlive this scope.
        onScopeEnd(scope, () => {
          endOverlay();
          overlay?.remove();
          target.off(names());
        });
      },
    }),
  ),
);
