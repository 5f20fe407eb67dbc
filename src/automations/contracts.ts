/** The contracts of the lazy module "tavrin.automations". Functions that build and validate steps are in `src/shared/automations`. */
import type { ExpressionContext, Step } from '../shared/automations/steps';
import type {
  Activity,
  Automation,
  AutomationAction,
  AutomationElementValue,
  AutomationExpression,
  AutomationRuns,
  DependencyTag,
  FilterTree,
  List,
  ListElement,
  Uuid,
} from '../shared/records';
import type { DialogHandle } from '../ui/contracts';

/** Provides the default values of a new step from the open list and from the user's settings. */
export interface AutomationPrototypes {
  /** Returns the list of the list page if it belongs to the organization. */
  getCurrentListIdForOrganization(parameters: { organizationId: number | undefined }): number | null;
  buildTriggerPrototype(parameters: { organizationId: number; triggerType: string }): Step;
  buildActionPrototype(parameters: { organizationId: number; actionType: string; context?: ExpressionContext }): Step;
  buildEntryPrototypeElementValue(parameters: { element: ListElement; value?: AutomationExpression }): AutomationElementValue;
  buildFormatNumberElementValueExpression(value: AutomationExpression): AutomationExpression;
  buildFormatDateElementValueExpression(value: AutomationExpression): AutomationExpression;
}

export interface AutomationTexts {
  getTriggerTitle(trigger: Step): string;
  getTriggerIconClassNames(trigger: Step): string;
  getTriggerDescription(trigger: Step): string | null;
  getActionTitle(action: Step): string;
  getActionIconClassNames(action: Step): string;
  getActionDescription(action: Step): string | null;
  /** Returns the name of the list to which the step applies. */
  getListContextForStep(parameters: { step: Step | null | undefined; context?: ExpressionContext }): string | null;
  getAutomationDescription(automation: Partial<Automation> | null | undefined): string | null;
  getAutomationActivityIconClassNames(run: Activity): string;
  getAutomationActivityTitle(run: Activity): string;
}

/** Data of an earlier step. If `expression` is missing, the stored expression is no longer valid. */
export interface Placeholder {
  title: string;
  icon: string;
  expression?: AutomationExpression;
  /** True if nothing is selected yet. */
  isUnset?: boolean;
}

type FindPlaceholder = (parameters: { expression: unknown; context?: ExpressionContext | null }) => Promise<Placeholder>;
type Offer<Parameters> = (parameters: Parameters & { context: ExpressionContext; validListId?: number }) => Promise<Placeholder[]>;
type OfferOfTrigger = Offer<{ trigger: Step }>;
type OfferOfAction = Offer<{ action: AutomationAction }>;

export interface AutomationPlaceholders {
  getEntryExpressionPlaceholder: FindPlaceholder;
  getDateElementExpressionPlaceholder: FindPlaceholder;
  getTemplateExpressionPlaceholder: FindPlaceholder;
  getEntryExpressionPlaceholdersForTrigger: OfferOfTrigger;
  getEntryExpressionPlaceholdersForAction: OfferOfAction;
  getDateElementExpressionPlaceholdersForTrigger: OfferOfTrigger;
  getDateElementExpressionPlaceholdersForAction: OfferOfAction;
  getTemplateExpressionPlaceholdersForTrigger: OfferOfTrigger;
  getTemplateExpressionPlaceholdersForAction: OfferOfAction;
}

export interface AutomationSuggestion {
  automation: Pick<Automation, 'name' | 'description' | 'trigger' | 'actions'>;
}

type InOrganization = { organizationId: number };
type OfAutomation = InOrganization & { automationUUID: Uuid };
type Paging = { limit?: number; skip?: number };

/** A failed request shows a toast and rejects with the response. Only `getAutomation` shows no toast. */
export interface AutomationRequests {
  getAutomations(parameters: InOrganization): Promise<Automation[]>;
  getAutomation(parameters: InOrganization & { uuid: Uuid }): Promise<Automation>;
  createAutomation(parameters: InOrganization & { automation: object }): Promise<Automation>;
  updateAutomation(parameters: OfAutomation & { updatedAutomation: object }): Promise<Automation>;
  deleteAutomation(parameters: OfAutomation): Promise<null>;
  getAutomationActivities(parameters: OfAutomation & Paging): Promise<AutomationRuns>;
  getAutomationActivitiesForOrganization(parameters: InOrganization & Paging): Promise<AutomationRuns>;
  resetConsecutiveAutomationErrorCount(parameters: OfAutomation): Promise<null>;
  /** Returns the automations with a trigger or an action for the list. */
  getAutomationsForList(parameters: InOrganization & { listId: number }): Promise<Automation[]>;
  getSuggestionsForList(parameters: { listId: number }): Promise<AutomationSuggestion[]>;
}

export interface AutomationService extends AutomationPrototypes, AutomationTexts, AutomationPlaceholders, AutomationRequests {}

export interface TypeOption {
  id: string;
}

type ChooseExpression<Parameters = object> = (
  parameters: Parameters & { context: ExpressionContext },
) => DialogHandle<AutomationExpression>;

declare module '../framework/injectables' {
  interface Injectables {
    AutomationService: AutomationService;

    /** Null if the list belongs to no organization. */
    ListAutomationsDialog: (parameters: { listId: number }) => DialogHandle | null;
    OrganizationAutomationsDialog: (parameters: InOrganization) => DialogHandle;
    AutomationSuggestionsDialog: (parameters: InOrganization & { suggestions: readonly AutomationSuggestion[] }) => DialogHandle;
    /** Creates an automation that runs when an entry starts to match the filter. */
    CreateAutomationWithMatchedEntryTriggerDialog: (parameters: {
      listId: number;
      toFilter?: FilterTree | null;
      fromFilter?: FilterTree | null;
    }) => DialogHandle<Automation | null> | null;
    /** Creates an automation if there is no uuid. Resolves with null if the user deletes it. */
    AutomationDetailsDialog: (
      parameters: InOrganization & { listId?: number; automation?: Partial<Automation> },
    ) => DialogHandle<Automation | null>;

    AutomationActivitiesDialog: (parameters: {
      loadActivities: (page: Required<Paging>) => Promise<AutomationRuns>;
      showAutomationDetails?: boolean;
    }) => DialogHandle;
    AutomationActivityDialog: (parameters: { activity: Activity; showAutomationDetails?: boolean }) => DialogHandle | null;

    SelectAutomationTriggerTypeDialog: (parameters?: { triggerType?: string }) => angular.IPromise<DialogHandle<TypeOption | null>>;
    AutomationTriggerDialog: (parameters: InOrganization & { trigger?: Step | null }) => DialogHandle<Automation['trigger']>;
    SelectAutomationListDialog: (parameters: {
      organizationId: number | undefined;
      selectedList?: List | null;
    }) => angular.IPromise<DialogHandle<List | null>> | null;

    SelectAutomationActionTypeDialog: (parameters?: { actionType?: string }) => angular.IPromise<DialogHandle<TypeOption | null>>;
    /** Resolves with an action without a uuid if it is new. `draftKey` names the automation, for the draft of a new action. */
    AutomationActionDialog: (
      parameters: InOrganization & { expressionContext: ExpressionContext; action?: Step; draftKey?: string },
    ) => DialogHandle<AutomationAction>;
    AutomationDependencyTagSettingsDialog: (parameters: { tag?: Partial<DependencyTag> }) => DialogHandle<DependencyTag>;

    SelectAutomationPlaceholderDialog: ChooseExpression<{
      getPlaceholdersForTrigger: OfferOfTrigger;
      getPlaceholdersForAction: OfferOfAction;
    }>;
    SelectAutomationStepPlaceholderDialog: (parameters: {
      getPlaceholders: () => Promise<Placeholder[]>;
    }) => DialogHandle<AutomationExpression>;
    SelectEntryExpressionPlaceholderDialog: ChooseExpression<{ validListId?: number }>;
    SelectDateElementExpressionPlaceholderDialog: ChooseExpression;
    SelectTemplateExpressionPlaceholderDialog: ChooseExpression;
  }
}
