/*
 * Connects the drag library to the dialog service. A drag first makes the inner areas visible, and
 * a drop then stores the new area and position of the dialog.
 */
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';
import type { DockMode } from '../contracts';

const innerAreas = ['innerLeft', 'innerRight'].map((dockMode) => `[dock-mode="${dockMode}"] .tavrin-ui-dockable-dialogs-container__inner`);

/** Lets users drag docked dialogs by their headers, to another position or to the other inner area. */
runBlock(
  'tavrin.ui',
  'dockedDialogsDragging',
  inject(['TavrinUiDialogService', 'makeDrake'], ({ setDockableDialogsDragInProgress, updateDockSettings }, makeDrake) => {
    makeDrake([], {
      isContainer: (element) => element.matches(innerAreas.join()),
      // Inputs in a header stay usable, because a press on them starts no drag.
      moves: (item, _source, handle) =>
        item.matches('tavrin-ui-dialog') && handle.closest('.tavrin-ui-dialog__header') !== null && !handle.closest('input, textarea'),
    })
      .on('drag', () => setDockableDialogsDragInProgress(true))
      .on('dragend', () => setDockableDialogsDragInProgress(false))
      .on('drop', (item: Element, target: Element) => {
        const key = item.getAttribute('dockable-as');
        const dockMode = target.closest('[dock-mode]')?.getAttribute('dock-mode') as DockMode;
        // Other children are left out, so the index equals the number of visible dialogs before
        // the dropped one, which is what `updateDockSettings` expects.
        const dialogs = [...target.children].filter((child) => child.matches('tavrin-ui-dialog'));
        if (key) updateDockSettings({ key, dockMode, sortOrder: dialogs.indexOf(item) });
      });
  }),
);
