/** The values in the steps of an automation: constants, or references to data that only exists when the automation runs. */
import { isPlainObject } from 'lodash-es';
import {
  type AutomationElementValue,
  CODES,
  type DependencyTag,
  type ElementCategoryName,
  type AutomationExpression as Expression,
  type Uuid,
} from '../records';

export const expressionTypes = CODES.automation.expressions;
const types = expressionTypes;
/**
 * Typed as unknown so that `has` accepts whatever a stored object carries as its type. Membership
 * in this set and being a plain object is all that `isValidExpression` asks for. The other
 * properties stay unchecked, so every reader has to cope with missing or malformed ones.
 */
const knownTypes = new Set<unknown>(Object.values(types));

/* ------------------------------------------------------------------ reading */

export const isValidExpression = (expression: unknown): expression is Expression =>
  isPlainObject(expression) && knownTypes.has((expression as Expression).type);

/** Returns the expression if it has the given type. Stored automations may contain anything. */
export const asExpression = (expression: unknown, type: Expression['type']) =>
  isValidExpression(expression) && expression.type === type ? expression : undefined;

export const isConstantExpession = (expression: unknown) => Boolean(asExpression(expression, types.CONSTANT));
export const isTemplateExpression = (expression: unknown) => Boolean(asExpression(expression, types.TEMPLATE));

/**
 * Null covers three cases that callers can't tell apart: not a constant, a constant without a
 * value, and a constant holding null. False, 0 and '' come through unchanged because of `??`.
 * `Value` is only a cast, so a caller that depends on the type must check it, as `getFixedListId`
 * does with `Number.isInteger`.
 */
export const getConstantExpressionValue = <Value = unknown>(expression: unknown) =>
  (asExpression(expression, types.CONSTANT)?.value ?? null) as Value | null;

/**
 * An array is returned as it is, not copied, and its items are not checked. Anything else becomes
 * a new empty array, so callers can iterate without a guard.
 */
const toArray = <Item>(value: unknown): Item[] => (Array.isArray(value) ? value : []);

export const getConstantArray = <Item>(expression: unknown) => toArray<Item>(getConstantExpressionValue(expression));

/**
 * Null says that the expression has another type. An empty array says that the type is right but
 * there are no usable values.
 */
export function getEntryReferenceArrayValues(expression: unknown): Expression[] | null {
  const array = asExpression(expression, types.ENTRY_REFERENCES_ARRAY);
  return array ? toArray(array.values) : null;
}

/**
 * Unlike `getEntryReferenceArrayValues`, this gives an empty array for an expression of another
 * type as well.
 */
export const getTemplateValues = (expression: unknown) => toArray<Expression>(asExpression(expression, types.TEMPLATE)?.values);

/**
 * Reads `elementValues` straight from the prototype, since `buildEntryPrototypeExpression` stores
 * the array without wrapping it in a constant. `isValidAction` counts the result to see whether an
 * action sets anything.
 */
export const getElementValues = (entryPrototype: unknown) =>
  toArray<AutomationElementValue>(asExpression(entryPrototype, types.ENTRY_PROTOTYPE)?.elementValues);

/* ----------------------------------------------------------------- building */

export const buildConstantExpression = (value: unknown): Expression => ({ type: types.CONSTANT, value });
const constant = buildConstantExpression;

export const buildTemplateExpression = (values: Expression[]): Expression => ({ type: types.TEMPLATE, values });

/** A single expression becomes the only value of a template. */
export function toTemplateExpression(expression: unknown): Expression {
  // A template comes back as the same object. The constant 'a' becomes a template whose values are
  // [constant 'a'], and anything that is not a valid expression becomes a template without values.
  return asExpression(expression, types.TEMPLATE) ?? buildTemplateExpression(isValidExpression(expression) ? [expression] : []);
}

export const buildAutomationTriggerEntryExpression = (): Expression => ({ type: types.AUTOMATION_TRIGGER_ENTRY });

const buildAutomationTriggerTimestampExpression = (): Expression => ({ type: types.AUTOMATION_TRIGGER_TIMESTAMP });

/**
 * Stores only the uuid of the action, so the reference stays correct when the inputs of that
 * action change. `getStepOfExpression` resolves it by searching the actions of the automation,
 * which fails once the action is gone or has another uuid.
 */
export const buildAutomationActionEntryExpression = (action: { uuid: Uuid }): Expression => ({
  type: types.AUTOMATION_ACTION_ENTRY,
  actionUUID: constant(action.uuid),
});

/**
 * Null parts are wrapped too. With listId 5 and uuid null the list can still be found, while
 * `isValidAction` rejects the action until an entry is chosen.
 */
export const buildEntryIdentifiersExpression = ({ uuid, listId }: { uuid: Uuid | null; listId: number | null }): Expression => ({
  type: types.ENTRY_IDENTIFIERS,
  uuid: constant(uuid),
  listId: constant(listId),
});

export const buildEmptyDateElementExpression = (): Expression => ({ type: types.DATE_ELEMENT_VALUE, date: constant(null) });

/**
 * The date is a reference, not the current time, so its value is unknown until the automation
 * runs. `hasTime` is set here but left out of the empty date.
 */
export const buildAutomationTriggerTimestampDateElementExpression = (): Expression => ({
  type: types.DATE_ELEMENT_VALUE,
  date: buildAutomationTriggerTimestampExpression(),
  hasTime: constant(true),
});

/**
 * `entryIdentifiers` is already an expression and must not be wrapped in a constant. It can be a
 * reference to the entry of a step or the identifiers of a fixed entry.
 */
export const buildEntryElementValueExpression = (parameters: { element: { uuid: Uuid }; entryIdentifiers: Expression }): Expression => ({
  type: types.ENTRY_ELEMENT_VALUE,
  elementUUID: constant(parameters.element.uuid),
  entryIdentifiers: parameters.entryIdentifiers,
});

export const buildTextfieldElementValueExpression = (text: Expression): Expression => ({ type: types.TEXTFIELD_ELEMENT_VALUE, text });

/**
 * Null gives a constant that holds null, which still counts as a valid expression.
 */
export const buildNumberElementValueExpression = (number: number | null): Expression => ({
  type: types.NUMBER_ELEMENT_VALUE,
  number: constant(number),
});

export const buildLinkElementValueExpression = (link: Expression): Expression => ({ type: types.LINK_ELEMENT_VALUE, link });

export const buildCheckboxElementValueExpression = (checked: boolean): Expression => ({
  type: types.CHECKBOX_ELEMENT_VALUE,
  checked: constant(checked),
});

export const buildCategoriesElementValueExpression = (categoryIds: number[]): Expression => ({
  type: types.CATEGORIES_ELEMENT_VALUE,
  categories: constant(categoryIds),
});

export const buildPersonsElementValueExpression = (userIds: number[] = []): Expression => ({
  type: types.PERSONS_ELEMENT_VALUE,
  persons: constant(userIds),
});

export const buildReferencesElementValueExpression = (references: Expression): Expression => ({
  type: types.REFERENCES_ELEMENT_VALUE,
  references,
});

/**
 * The values stay a plain array of expressions, which is the form that
 * `getEntryReferenceArrayValues` reads back.
 */
export const buildEntryReferenceArrayExpression = (values: Expression[]): Expression => ({ type: types.ENTRY_REFERENCES_ARRAY, values });

export interface DependenciesValue {
  references: Uuid[];
  tags: Record<Uuid, DependencyTag>;
  milestone: boolean;
}

export const buildDependenciesElementValueExpression = ({ references, tags, milestone }: DependenciesValue): Expression => ({
  type: types.DEPENDENCIES_ELEMENT_VALUE,
  tags: constant(tags),
  milestone: constant(milestone),
  references: constant(references),
});

/**
 * Reverses `buildDependenciesElementValueExpression` and fills in absent parts. The default from
 * `buildDefaultElementValue` has only `references`, so it reads as no references, tags {} and
 * milestone false, and so does null. The type of the expression is not checked.
 */
export const getDependenciesValue = (expression: Expression | null | undefined): DependenciesValue => ({
  references: getConstantArray(expression?.references),
  tags: getConstantExpressionValue<DependenciesValue['tags']>(expression?.tags) ?? {},
  milestone: Boolean(getConstantExpressionValue(expression?.milestone)),
});

/**
 * `as const` keeps the literal strings, from which `DateOffset` derives its `unit` type. A unit
 * added here widens that type too.
 */
export const offsetUnits = ['day', 'week', 'month', 'year'] as const;

/** The constant in the `duration` of an expression that moves a date. */
export interface DateOffset {
  amount: number;
  unit: (typeof offsetUnits)[number];
}

/**
 * Both parameters are copied in as given, so the caller has to wrap the duration in a constant. If
 * it is omitted, the expression has no `duration` key.
 */
export const buildAddDurationToDateElementValueExpression = (parameters: { value: unknown; duration?: Expression }): Expression => ({
  type: types.ADD_DURATION_TO_DATE_ELEMENT_VALUE,
  ...parameters,
});

export const buildEntryPrototypeExpression = (elementValues: AutomationElementValue[]): Expression => ({
  type: types.ENTRY_PROTOTYPE,
  elementValues,
});

export const buildFormatTextElementValueExpression = (value: Expression): Expression => ({
  type: types.FORMAT_TEXTFIELD_ELEMENT_VALUE,
  value,
});

/** Default values of fields that are added to an action. An action can only set fields of these categories. */
const defaultValues: Partial<Record<ElementCategoryName, () => Expression>> = {
  // The entries are functions so that each added field gets its own objects. With shared ones,
  // changing one field in place would change the others.
  Textfield: () => buildTextfieldElementValueExpression(buildTemplateExpression([])),
  Number: () => buildNumberElementValueExpression(null),
  Link: () => buildLinkElementValueExpression(buildTemplateExpression([])),
  Date: buildAutomationTriggerTimestampDateElementExpression,
  Checkbox: () => buildCheckboxElementValueExpression(false),
  Categories: () => buildCategoriesElementValueExpression([]),
  Persons: () => buildPersonsElementValueExpression(),
  // The references are an expression of their own type, not a constant, because their values can
  // refer to entries that only exist during a run.
  References: () => buildReferencesElementValueExpression(buildEntryReferenceArrayExpression([])),
  Dependencies: () => ({ type: types.DEPENDENCIES_ELEMENT_VALUE, references: constant([]) }),
};

/**
 * The table of defaults doubles as the list of supported categories, so adding a default is enough
 * to offer the category.
 */
export const getSupportedElementcategoryNames = () => Object.keys(defaultValues);

/**
 * Returns null for undefined and for a category without a default, so callers must handle null
 * before they add the field.
 */
export const buildDefaultElementValue = (categoryName: string | undefined) =>
  defaultValues[categoryName as ElementCategoryName]?.() ?? null;
