/** The contracts of the API documentation: what other areas may use. All of it comes with the lazy module "tavrin.apiDocumentation". */
import type { DialogHandle } from '../ui/contracts';

export interface ApiDocumentationPage {
  id: string;
  title: string;
  [more: string]: unknown;
}

declare module '../framework/injectables' {
  interface Injectables {
    /** The first one opens by default. */
    apiDocumentationOverviewPages: ApiDocumentationPage[];
    ApiDocumentationDialog: () => DialogHandle;
    ApiDocumentationIntroductionDialog: (parameters: { page: ApiDocumentationPage }) => DialogHandle;
    ApiDocumentationTypeDialog: (parameters: { typeId: string }) => DialogHandle;
    ApiDocumentationRouteDialog: (parameters: { group: string; route: string }) => DialogHandle;
  }
}
