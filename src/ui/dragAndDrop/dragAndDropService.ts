import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import type { DragBag, DragEventName } from '../contracts';
import { followModels } from './models';

const eventNames: DragEventName[] = [
  'cancel',
  'cloned',
  'drag',
  'dragend',
  'drop',
  'out',
  'over',
  'remove',
  'shadow',
  'drag-model',
  'drop-model',
  'remove-model',
];

const wrap = (value: unknown) => (value instanceof Element ? jQuery(value as HTMLElement) : value);

/** Manages the groups of containers between which items can be dragged. Each group has a name and belongs to a scope. */
module('tavrin.ui').factory(
  'TavrinUiDragAndDropService',
  inject([], () => {
    const bagsOf = new WeakMap<angular.IScope, DragBag[]>();
    const find = (scope: angular.IScope, name: string) => bagsOf.get(scope)?.find((bag) => bag.name === name);

    return {
      find,

      add(scope, name, drake) {
        if (find(scope, name)) throw new Error(`A drag-and-drop bag named "${name}" already exists in the same scope.`);
        const bag = { name, drake };
        bagsOf.set(scope, [...(bagsOf.get(scope) ?? []), bag]);
        // register these before the arrays are updated, so that listeners of the drop event still see the old ones
        for (const event of eventNames) {
          drake.on(event, (...values) => {
            const wrapped = values.map(wrap);
            scope.$emit(`${name}.${event}`, ...wrapped);
            scope.$emit(`tavrin-ui-drag-and-drop.${event}`, ...wrapped);
          });
        }
        if (drake.models) followModels(drake, (change) => scope.$applyAsync(change));
        return bag;
      },

      destroy(scope, name) {
        const bag = find(scope, name);
        if (!bag) return;
        bagsOf.set(
          scope,
          bagsOf.get(scope)!.filter((other) => other !== bag),
        );
        bag.drake.destroy();
      },
    };
  }),
);
