import { uniqueId } from 'lodash-es';
import type { EventKeyCodes, TavrinGlobalEventService } from '../../binding/contracts';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import type { Drake } from '../contracts';

interface Options {
  drake: Drake;
  identifier: string;
  events: TavrinGlobalEventService;
  keys: EventKeyCodes;
  /** If false, the keys are released immediately when the drag ends. */
  useTimeout?: boolean;
}

/** Captures all keys during a drag, and cancels the drag on Escape. Returns the clean-up function. */
export function cancelOnEscape({ drake, identifier, events, keys, useTimeout }: Options) {
  const page = jQuery(window);
  const name = `keydown.${uniqueId(identifier)}`;
  const end = () => {
    page.off(name);
    events.releaseExclusiveKeyListenerAccess(identifier, { useTimeout });
  };

  drake.on('drag', () => {
    events.requestExclusiveKeyListenerAccess(identifier);
    page.on(name, (event: JQuery.TriggeredEvent) => {
      if (event.keyCode !== keys.ESC || !events.hasKeyListenerAccess(identifier, event)) return;
      // the next listener must not receive this event
      event.stopImmediatePropagation();
      drake.cancel(true);
    });
  });
  drake.on('dragend', end);
  return () => page.off(name);
}

module('tavrin.ui').factory(
  'handleEscDuringDragAndDrop',
  inject(['EventKeyCodes', 'TavrinGlobalEventService', 'tavrinIsOnMobile'], (keys, events, tavrinIsOnMobile) => (drake) => {
    if (!tavrinIsOnMobile) cancelOnEscape({ drake, identifier: 'handleEscDuringDragAndDrop', events, keys });
  }),
);
