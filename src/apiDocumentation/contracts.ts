/** The contracts of the API documentation, for use by other areas. Everything is in the lazy module "tavrin.apiDocumentation". */
import type { DialogHandle } from '../ui/contracts';

export interface ApiDocumentationPage {
  id: string;
  title: string;
}

/** Describes a JSON value. For the body of a request or response, it also contains an example as highlighted HTML. */
export type ApiDocumentationDefinition = (
  | { type: 'object'; content: ApiDocumentationField[] }
  | { type: 'array'; content: ApiDocumentationDefinition }
  | { type: 'builtin'; content: string }
  | { type: 'ref'; content: string }
) & { example?: unknown; exampleRendered?: string };

export interface ApiDocumentationField {
  key: string;
  value: ApiDocumentationDefinition;
  example?: unknown;
  /** HTML. */
  description?: string;
  required?: boolean;
}

interface ApiDocumentationEnumMember {
  value: string;
  /** HTML. */
  description: string;
}

export type ApiDocumentationType = (
  | { type: 'object'; content: ApiDocumentationField[] }
  | { type: 'enum'; content: ApiDocumentationEnumMember[] }
  | { type: 'builtin'; content: string }
  | { type: 'ref'; content: string }
) & { id: string; title: string; description?: string; example?: unknown; exampleRendered: string };

interface ApiDocumentationHeader {
  name: string;
  value: string;
}

export interface ApiDocumentationParameter {
  name: string;
  value?: string;
  description: string;
  /** A key of `typeLookup`, or a builtin name. */
  type: string;
  required: boolean;
}

export interface ApiDocumentationRequest {
  method: string;
  headers?: ApiDocumentationHeader[];
  data?: ApiDocumentationDefinition;
  /** HTML for a body that is not JSON. */
  body?: string;
}

/** A response. If it is empty or not JSON, it has a `body` with a description, instead of `schema` and `data`. */
export interface ApiDocumentationResponse {
  statusCode: string;
  headers: ApiDocumentationHeader[];
  schema?: string;
  data?: ApiDocumentationDefinition;
  body?: string;
}

export interface ApiDocumentationRoute {
  /** URI parameters are in braces. */
  href: string;
  description: string;
  responses: ApiDocumentationResponse[];
  parameters?: ApiDocumentationParameter[];
  title: string;
  request: ApiDocumentationRequest;
  id: string;
}

export interface ApiDocumentationGroup {
  routes: ApiDocumentationRoute[];
  description?: string;
  title: string;
  id: string;
}

export interface ApiDocumentationData {
  title: string;
  groups: ApiDocumentationGroup[];
  types: ApiDocumentationType[];
  /** Index into `types`, keyed by the name of a type, both as written and in lower case. */
  typeLookup: Record<string, number | undefined>;
}

declare module '../framework/injectables' {
  interface Injectables {
    /** The first page opens by default. */
    apiDocumentationOverviewPages: ApiDocumentationPage[];
    apiDocumentationData: ApiDocumentationData;
    ApiDocumentationDialog: () => DialogHandle;
    // null if the URL refers to something that is not documented
    ApiDocumentationIntroductionDialog: (parameters: { page: string }) => DialogHandle | null;
    ApiDocumentationIntroductionSubPageDialog: (parameters: ApiDocumentationPage) => DialogHandle;
    ApiDocumentationTypeDialog: (parameters: { typeId: string }) => DialogHandle | null;
    ApiDocumentationRouteDialog: (parameters: { group: string; route: string }) => DialogHandle | null;
  }
}
