/*
 * Turns expressions of an automation into titles with icons, and offers the fields of a step as
 * expressions to pick. Resolving runs from an expression to its list and field, then checks the
 * category, and ends in a warning placeholder if a step of that path fails. Offering runs the
 * other way, from a step to its list and on to the fields, each wrapped by the function for its
 * category. Both directions read categories from the store and share the fixed titles.
 */
import type { Injector } from '../../framework/injectables';
import {
  asExpression,
  buildAutomationActionEntryExpression,
  buildAutomationTriggerEntryExpression,
  buildAutomationTriggerTimestampDateElementExpression,
  buildEntryElementValueExpression,
  buildFormatTextElementValueExpression,
  getConstantExpressionValue,
  isValidExpression,
  expressionTypes as types,
} from '../../shared/automations/expressions';
import {
  type ExpressionContext,
  getListIdFromExpression,
  getListIdFromStep,
  getStepOfExpression,
  returnsEntry,
  type Step,
} from '../../shared/automations/steps';
import type { AutomationAction, AutomationExpression, ListElement, Uuid } from '../../shared/records';
import type { AutomationPlaceholders, AutomationPrototypes, Placeholder } from '../contracts';

type Context = ExpressionContext | null | undefined;
type Wrap = (value: AutomationExpression) => AutomationExpression;

/** Functions that turn fields into placeholders, by category. Fields of other categories are not offered. */
type Wrappers = Partial<Record<string, Wrap>> & { Date: Wrap };

const warningIcon = 'fa fa-exclamation-triangle tavrin-color-dangerzone';

/**
 * Pairs of text id and icon classes. The ids are translated each time a placeholder is made, not
 * when the module loads.
 */
const kinds = {
  invalidExpression: ['EXPRESSION_PLACEHOLDER_INVALID_EXPRESSION_TITLE', warningIcon],
  invalidElement: ['EXPRESSION_PLACEHOLDER_INVALID_ELEMENT_TITLE', warningIcon],
  missingElement: ['LIST_ADD_ONS.ICAL_LINK.UNKNOWN_ELEMENT', warningIcon],
  triggerEntry: ['EXPRESSION_PLACEHOLDER_TRIGGER_ENTRY_TITLE', 'tvi tvi-move'],
  actionEntry: ['EXPRESSION_PLACEHOLDER_ACTION_ENTRY_TITLE', 'tvi tvi-move'],
  triggerTime: ['EXPRESSION_PLACEHOLDER_TRIGGER_TIMESTAMP_TITLE', 'tvi tvi-due-date'],
} as const;

export function makePlaceholders($injector: Injector, prototypes: AutomationPrototypes): AutomationPlaceholders {
  const TavrinStore = $injector.get('TavrinStore');
  // Reads the map on each call. The result is undefined for a category that the map lacks, so
  // callers test it before they use its name.
  const categoryOf = (element: ListElement) => TavrinStore.getEcMap()[element.elementcategory];

  // Leaves out the key `expression` if none is given. The warnings are made this way, so they
  // carry no expression that could be used as a value.
  function fixed(kind: keyof typeof kinds, expression?: AutomationExpression): Placeholder {
    const [title, icon] = kinds[kind];
    return { title: $injector.get('$translate').instant(title), icon, ...(expression && { expression }) };
  }

  const ofElement = (element: ListElement, expression: AutomationExpression): Placeholder => ({
    title: element.name,
    icon: $injector.get('CollectionService').getIconClassNamesForElementcategory(categoryOf(element)),
    expression,
  });

  // Resolves a field of an entry to its name and icon. The list comes from the step that the entry
  // identifiers refer to, which is why the context is needed. `categoryName` is the one category
  // that the caller accepts.
  async function findField(given: unknown, categoryName: string, context: Context) {
    const expression = asExpression(given, types.ENTRY_ELEMENT_VALUE);
    const listId = getListIdFromExpression(expression?.entryIdentifiers, context);
    const uuid = getConstantExpressionValue<Uuid>(expression?.elementUUID);
    // Stops before any request if a part is missing. A null or zero list id counts as missing too.
    if (!expression || !context || !listId || !uuid) return fixed('invalidExpression');
    // The placeholder shows the failure to the user.
    const element = await TavrinStore.element({ listId, uuid })
      .load()
      .catch(() => null);
    // A field that failed to load, is deprecated or has an unknown category gets the same title.
    // This must precede the next line, which reads the name of the category.
    if (!element || element.deprecated_at || !categoryOf(element)) return fixed('missingElement');
    // The field exists but may have the wrong category: a Number field where 'Textfield' is
    // expected becomes `invalidElement`.
    return categoryOf(element).name === categoryName ? ofElement(element, expression) : fixed('invalidElement');
  }

  // A date is either a field of an entry or the time of the trigger. Whatever is not a date
  // element value goes to `findField`, which also rejects expressions of unsuitable types.
  async function findDate(given: unknown, context: Context) {
    const expression = asExpression(given, types.DATE_ELEMENT_VALUE);
    if (!expression) return findField(given, 'Date', context);
    return asExpression(expression.date, types.AUTOMATION_TRIGGER_TIMESTAMP)
      ? fixed('triggerTime', expression)
      : fixed('invalidExpression');
  }

  // Keeps the order of the fields in the list. A step without a list offers nothing. Unlike in
  // `findField`, a failed load is not caught here and rejects the promise of the caller.
  async function offerFields(step: Step, entryIdentifiers: AutomationExpression, context: Context, wrappers: Wrappers) {
    const listId = getListIdFromStep({ step, context });
    const elements = listId ? await TavrinStore.elements({ listId }).load() : [];
    return elements.flatMap((element) => {
      // A category without a wrapper gives undefined, and the empty array below then drops the
      // field. With `asDates`, a list of a Textfield and a Date field offers just the Date field.
      const wrap = wrappers[categoryOf(element)?.name];
      return wrap ? ofElement(element, wrap(buildEntryElementValueExpression({ element, entryIdentifiers }))) : [];
    });
  }

  // Takes the wrappers first, so that dates and texts share one implementation. The trigger time
  // comes before the fields and is offered even if the trigger has no list. That is why `Wrappers`
  // requires `Date`.
  const offerOfTrigger =
    (wrappers: Wrappers) =>
    async ({ trigger, context }: { trigger: Step; context: Context }) => [
      fixed('triggerTime', wrappers.Date(buildAutomationTriggerTimestampDateElementExpression())),
      ...(await offerFields(trigger, buildAutomationTriggerEntryExpression(), context, wrappers)),
    ];

  const offerOfAction =
    (wrappers: Wrappers) =>
    ({ action, context }: { action: AutomationAction; context: Context }) =>
      offerFields(action, buildAutomationActionEntryExpression(action), context, wrappers);

  const asDates = { Date: (value: AutomationExpression) => value };
  // The keys decide which fields a text can contain, and the functions add the format in which a
  // value is written. Dates above stay unwrapped because a date input takes the value itself.
  const asTexts = {
    Textfield: buildFormatTextElementValueExpression,
    Number: prototypes.buildFormatNumberElementValueExpression,
    Date: prototypes.buildFormatDateElementValueExpression,
  };

  // A `validListId` of null or undefined accepts an entry of any list. Otherwise the lists must be
  // equal: with 7, a step on list 9 offers nothing.
  const offersEntry = (step: Step, context: Context, validListId: number | undefined) =>
    returnsEntry(step) && (validListId == null || getListIdFromStep({ step, context }) === validListId);

  return {
    async getEntryExpressionPlaceholder({ expression, context }) {
      // The expression must be well formed and also point to a step that returns an entry, so a
      // reference to a step that returns none shows the warning.
      if (!isValidExpression(expression) || !returnsEntry(getStepOfExpression(expression, context))) return fixed('invalidExpression');
      return fixed(expression.type === types.AUTOMATION_TRIGGER_ENTRY ? 'triggerEntry' : 'actionEntry', expression);
    },
    getDateElementExpressionPlaceholder: ({ expression, context }) => findDate(expression, context),
    async getTemplateExpressionPlaceholder({ expression, context }) {
      // An invalid expression gets the type null, matches none of the formats and so ends as
      // `invalidExpression` in the last line. For a valid one, `value` is the field inside the
      // format, and the format determines the category that this field must have.
      const { type, value } = isValidExpression(expression) ? expression : { type: null, value: null };
      if (type === types.FORMAT_TEXTFIELD_ELEMENT_VALUE) return findField(value, 'Textfield', context);
      if (type === types.FORMAT_NUMBER_ELEMENT_VALUE) return findField(value, 'Number', context);
      return type === types.FORMAT_DATE_ELEMENT_VALUE ? findDate(value, context) : fixed('invalidExpression');
    },

    getEntryExpressionPlaceholdersForTrigger: async ({ trigger, context, validListId }) =>
      offersEntry(trigger, context, validListId) ? [fixed('triggerEntry', buildAutomationTriggerEntryExpression())] : [],
    getEntryExpressionPlaceholdersForAction: async ({ action, context, validListId }) =>
      offersEntry(action, context, validListId) ? [fixed('actionEntry', buildAutomationActionEntryExpression(action))] : [],
    getDateElementExpressionPlaceholdersForTrigger: offerOfTrigger(asDates),
    getDateElementExpressionPlaceholdersForAction: offerOfAction(asDates),
    getTemplateExpressionPlaceholdersForTrigger: offerOfTrigger(asTexts),
    getTemplateExpressionPlaceholdersForAction: offerOfAction(asTexts),
  };
}
