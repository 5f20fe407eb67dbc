/*
 * Builds three injectable functions that let some virtual fields translate between virtual and
 * concrete values in their own way. Each takes the virtual element from its context, asks
 * findMapping for a mapping, and hands the whole context to the mapping's method of the same name,
 * or calls the context's fallback if there is none.
 */
import type { VirtualElement, VirtualTaskStates } from '../../collection/contracts';
import { type Injector, inject } from '../../framework/injectables';
import { contextOf } from './contextOf';

/** Returns a mapping for virtual fields that have their own. All others use that of the caller. */
export const makeVirtualMappings = (findMapping: ($injector: Injector, element: VirtualElement) => VirtualTaskStates | null) => ({
  findElement: inject(['$injector', contextOf('VirtualElementsService.concretizeVirtualElement')], ($injector, context) => {
    // Looked up on every call, since the answer depends on the element in the context.
    const mapping = findMapping($injector, context.virtualElement);
    return mapping ? mapping.findElement(context) : context.fallback();
  }),
  toIds: inject(['$injector', contextOf('VirtualElementsService.concretizeVirtualCategoryKeys')], ($injector, context) => {
    const mapping = findMapping($injector, context.virtualElement);
    return mapping ? mapping.toIds(context) : context.fallback();
  }),
  toKeys: inject(['$injector', contextOf('VirtualElementsService.virtualizeConcreteCategoryIds')], ($injector, context) => {
    const mapping = findMapping($injector, context.virtualElement);
    return mapping ? mapping.toKeys(context) : context.fallback();
  }),
});

/**
 * Can be passed as findMapping. The service is requested from the injector just for task states,
 * and null sends other elements to the fallback.
 */
export const findTaskStates = ($injector: Injector, { isTaskState }: VirtualElement) =>
  isTaskState ? $injector.get('VirtualTaskStates') : null;
