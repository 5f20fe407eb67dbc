import type { Activity } from './activities';
import type { CODES, TriggerType, ValueOf } from './codes';
import type { Uuid } from './scalars';

/** `type` is a value of CODES.automation.expressions; the other keys depend on it. */
export interface AutomationExpression {
  type: ValueOf<typeof CODES.automation.expressions>;
  /** The literal of a constant; in other types an expression. */
  value?: unknown;
  values?: AutomationExpression[];
  elementValues?: AutomationElementValue[];
  [key: string]: unknown;
}

/** The value that an action writes into one field. */
export interface AutomationElementValue {
  elementUUID: AutomationExpression;
  value: AutomationExpression | null;
}

export type AutomationInputs = Partial<Record<string, AutomationExpression | null>>;

export interface AutomationTrigger {
  type: ValueOf<typeof CODES.automation.triggers>;
  /** listId; fromFilter, toFilter; elementUUIDs. */
  inputs: AutomationInputs;
}

export interface AutomationAction {
  /** Made by the client; later steps refer to it. */
  uuid: Uuid;
  type: ValueOf<typeof CODES.automation.actions>;
  /** listId, entryIdentifiers, entryPrototype, message. */
  inputs: AutomationInputs;
}

export interface Automation {
  uuid: Uuid;
  organizationId: number;
  name: string;
  description?: string;
  active: boolean;
  trigger: AutomationTrigger;
  /** In order of execution. */
  actions: AutomationAction[];
  /** Failed runs in a row; above the limit it no longer runs. */
  consecutiveErrorCount: number;
}

/** Runs are activities of type AUTOMATION_RUN with a copy of the automation as it was. */
export interface AutomationRuns {
  activities: Activity[];
  thereAreMoreResults: boolean;
}

export interface Webhook {
  id: number;
  uuid: Uuid;
  /** "msteams", "zapier" ... */
  provider: string;
  triggerType: TriggerType;
  listId: number;
  locale: string;
  url: string;
  created_by: number;
}
