/*
 * Supplies the initial content of new steps and values, so that the user starts from sensible
 * defaults. The step type selects a builder from one of two tables, which receives the current
 * list and, for actions, an entry to work on; a type without a builder yields a step with nothing
 * but its type. Format expressions instead copy the settings of the user. The list and the
 * settings are read on each call, so results follow the current state.
 */
import type { Injector } from '../../framework/injectables';
import {
  buildAutomationActionEntryExpression,
  buildAutomationTriggerEntryExpression,
  buildConstantExpression,
  buildDefaultElementValue,
  buildEntryIdentifiersExpression,
  expressionTypes,
} from '../../shared/automations/expressions';
import {
  actionTypes,
  buildCreatedEntryCommentAction,
  buildCreatedEntryTrigger,
  buildCreateEntryAction,
  buildDeprecateEntryAction,
  buildMatchedEntryTrigger,
  buildUpdatedEntryTrigger,
  buildUpdateEntryAction,
  type ExpressionContext,
  returnsEntry,
  type Step,
  triggerTypes,
} from '../../shared/automations/steps';
import { languages } from '../../shared/constants/languages';
import type { AutomationExpression } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import type { AutomationPrototypes } from '../contracts';

/**
 * `entryIdentifiers` is optional because triggers share this signature but are started with a list
 * only.
 */
type Builder = (start: { listId: number | null; entryIdentifiers?: AutomationExpression }) => Step;

const triggerBuilders: Partial<Record<string, Builder>> = {
  [triggerTypes.MATCHED_ENTRY]: buildMatchedEntryTrigger,
  [triggerTypes.CREATED_ENTRY]: buildCreatedEntryTrigger,
  [triggerTypes.UPDATED_ENTRY]: buildUpdatedEntryTrigger,
};

const actionBuilders: Partial<Record<string, Builder>> = {
  [actionTypes.CREATE_ENTRY]: buildCreateEntryAction,
  [actionTypes.UPDATE_ENTRY]: buildUpdateEntryAction,
  [actionTypes.DEPRECATE_ENTRY]: buildDeprecateEntryAction,
  [actionTypes.CREATE_ENTRY_COMMENT]: buildCreatedEntryCommentAction,
};

/**
 * Picks the entry that a new action works on: the one of the trigger if it returns one, else that
 * of the first action that does. If actions B and C both return an entry, B is taken.
 */
function getDefaultEntryExpression(context: ExpressionContext | undefined, listId: number | null) {
  if (returnsEntry(context?.automation.trigger)) return buildAutomationTriggerEntryExpression();
  const action = context?.automation.actions?.find(returnsEntry);
  if (action) return buildAutomationActionEntryExpression(action);
  // The list is preset while the entry stays open, hence the null uuid. Without a current list
  // there is no default at all.
  return listId ? buildEntryIdentifiersExpression({ uuid: null, listId }) : undefined;
}

export function makePrototypes($injector: Injector): AutomationPrototypes {
  const AuthenticationService = $injector.get('AuthenticationService');
  const { workspacesById$ } = $injector.get('WorkspacesAndListsLiveCache');

  // Returns null unless the workspace of the current list belongs to the given organization. For
  // organization 5, a current list from organization 6 is not used, so a new step can't start with
  // a foreign list. A workspace absent from the cache gives null as well.
  function getCurrentListIdForOrganization({ organizationId }: { organizationId: number | undefined }) {
    const list = $injector.get('CollectionService').getList();
    const workspace = list && workspacesById$.getValue()[list.workspaceId];
    return list && workspace && workspace.organizationId === organizationId ? list.id : null;
  }

  return {
    getCurrentListIdForOrganization,

    buildTriggerPrototype: ({ organizationId, triggerType }) =>
      triggerBuilders[triggerType]?.({ listId: getCurrentListIdForOrganization({ organizationId }) }) ?? { type: triggerType },

    buildActionPrototype({ organizationId, actionType, context }) {
      // This list serves twice: as the list of the step, and in the entry expression if no earlier
      // step returns an entry.
      const listId = getCurrentListIdForOrganization({ organizationId });
      return actionBuilders[actionType]?.({ listId, entryIdentifiers: getDefaultEntryExpression(context, listId) }) ?? { type: actionType };
    },

    buildEntryPrototypeElementValue: ({ element, value }) => ({
      elementUUID: buildConstantExpression(element.uuid),
      value: value ?? buildDefaultElementValue(getElementCategoryName(element, $injector.get('TavrinStore').getEcMap())),
    }),

    // Stores the format as a constant. An expression built earlier therefore keeps its format when
    // the user changes the setting.
    buildFormatNumberElementValueExpression: (value) => ({
      type: expressionTypes.FORMAT_NUMBER_ELEMENT_VALUE,
      value,
      decimalFormat: buildConstantExpression(AuthenticationService.getUserSettings().decimalFormat),
    }),

    buildFormatDateElementValueExpression(value) {
      // The default covers a missing language. The lookup below falls back to English once more,
      // for a language that the table doesn't contain.
      const { dateFormat, timeFormat, language = 'en' } = AuthenticationService.getUserSettings();
      return {
        type: expressionTypes.FORMAT_DATE_ELEMENT_VALUE,
        value,
        dateFormat: buildConstantExpression(dateFormat),
        timeFormat: buildConstantExpression(timeFormat),
        locale: buildConstantExpression((languages[language] ?? languages.en).momentKey),
        timezone: buildConstantExpression(AuthenticationService.getTimezone()),
      };
    },
  };
}
