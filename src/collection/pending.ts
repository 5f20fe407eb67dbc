/*
 * Maps dialogs and services to a sentence on what holds meanwhile, and one of them also to a
 * factory for a simple object.
 */
import type { Pending } from '../framework/standIns';

export default {
  SourceFilterEditDialog: { meanwhile: 'Views over many lists draw from all of them.' },
  VirtualFilterDialog: { meanwhile: 'Views over many lists are not filtered.' },
  UserViewDetailsDialog: { meanwhile: 'The views of a user keep their settings.' },
  UserViewSourceSelectionService: { meanwhile: 'There are no views over many lists.' },
  VirtualElementsService: {
    meanwhile: 'There are no views over many lists: every field is that of a list.',
    // Both answers ignore their argument, so callers treat any field as concrete.
    make: () => ({ isVirtualElement: () => false, isConcreteElement: () => true }) as any,
  },
} satisfies Pending;
