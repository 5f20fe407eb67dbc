/** The contracts of the lazy module "tavrin.automations". Building and validating steps is in `src/shared/automations`. */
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

/** What is needed to start a step from the list that is open and from the user's settings. */
export interface AutomationPrototypes {
  /** The list on the list page, if it belongs to the organization. */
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
  /** Names the list that the step works on. */
  getListContextForStep(parameters: { step: Step | null | undefined; context?: ExpressionContext }): string | null;
  getAutomationDescription(automation: Partial<Automation> | null | undefined): string | null;
  getAutomationActivityIconClassNames(run: Activity): string;
  getAutomationActivityTitle(run: Activity): string;
}

/** Data of an earlier step. Without `expression` it stands for an expression that is no longer valid. */
export interface Placeholder {
  title: string;
  icon: string;
  expression?: AutomationExpression;
  /** Only says that nothing is chosen yet. */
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

/** A failed request shows a toast and rejects with the response; `getAutomation` only rejects. */
export interface AutomationRequests {
  getAutomations(parameters: InOrganization): Promise<Automation[]>;
  getAutomation(parameters: InOrganization & { uuid: Uuid }): Promise<Automation>;
  createAutomation(parameters: InOrganization & { automation: object }): Promise<Automation>;
  updateAutomation(parameters: OfAutomation & { updatedAutomation: object }): Promise<Automation>;
  deleteAutomation(parameters: OfAutomation): Promise<null>;
  getAutomationActivities(parameters: OfAutomation & Paging): Promise<AutomationRuns>;
  getAutomationActivitiesForOrganization(parameters: InOrganization & Paging): Promise<AutomationRuns>;
  resetConsecutiveAutomationErrorCount(parameters: OfAutomation): Promise<null>;
  /** Those whose trigger or one of whose actions works on the list. */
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

    /** Null when the list belongs to no organization. */
    ListAutomationsDialog: (parameters: { listId: number }) => DialogHandle | null;
    OrganizationAutomationsDialog: (parameters: InOrganization) => DialogHandle;
    AutomationSuggestionsDialog: (parameters: InOrganization & { suggestions: readonly AutomationSuggestion[] }) => DialogHandle;
    /** A new automation that runs when an entry comes to match the filter. */
    CreateAutomationWithMatchedEntryTriggerDialog: (parameters: {
      listId: number;
      toFilter?: FilterTree | null;
      fromFilter?: FilterTree | null;
    }) => DialogHandle<Automation | null> | null;
    /** Creates one when the automation has no uuid. Resolves with null after deleting it. */
    AutomationDetailsDialog: (parameters: InOrganization & { automation?: Partial<Automation> }) => DialogHandle<Automation | null>;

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
    /** A new action comes back without a uuid. */
    AutomationActionDialog: (
      parameters: InOrganization & { expressionContext: ExpressionContext; action?: Step },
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
