/*
 * Lists the texts that apply while the documentation's services are pending; the page list also
 * gets an empty array, so lookups in it find nothing.
 */
import type { Pending } from '../framework/standIns';

export default {
  apiDocumentationOverviewPages: { meanwhile: 'The interface is not described.', make: () => [] },
  ApiDocumentationDialog: { meanwhile: 'The interface is not described.' },
  ApiDocumentationIntroductionDialog: { meanwhile: 'The interface is not described.' },
  ApiDocumentationTypeDialog: { meanwhile: 'The interface is not described.' },
  ApiDocumentationRouteDialog: { meanwhile: 'The interface is not described.' },
} satisfies Pending;
