/** Merges the changes of two users to an automation, and the texts of an action that both have edited. */
import { isEqual, isPlainObject, mapValues } from 'lodash-es';
import type { Injector } from '../../framework/injectables';
import {
  buildConstantExpression,
  buildTemplateExpression,
  getConstantExpressionValue,
  getTemplateValues,
  isConstantExpession,
  isTemplateExpression,
} from '../../shared/automations/expressions';
import type { Step } from '../../shared/automations/steps';
import { textTypes } from '../../shared/constants/texts';
import type { AutomationAction } from '../../shared/records';
import { mergeWithItems } from '../../shared/utils/entries/mergeChanges';
import { mergeTexts } from '../../shared/utils/texts/mergeTexts';

/** Separates placeholders from the text around them. Nobody can type it. */
const mark = '\0';

const toText = (template: unknown) =>
  getTemplateValues(template)
    .map((value) => (isConstantExpession(value) ? String(value.value ?? '').replaceAll(mark, '') : mark + JSON.stringify(value) + mark))
    .join('');

const toTemplate = (text: string) =>
  buildTemplateExpression(
    text.split(mark).flatMap((part, index) => {
      if (index % 2) return [JSON.parse(part)];
      return part ? [buildConstantExpression(part)] : [];
    }),
  );

/** Returns a copy of the value in which each template is replaced. `path` tells the templates of an action apart. */
function replaceTemplates(value: unknown, replace: (template: unknown, path: string) => unknown, path = ''): unknown {
  if (isTemplateExpression(value)) return replace(value, path);
  if (Array.isArray(value))
    return value.map((item, index) => replaceTemplates(item, replace, `${path}/${getConstantExpressionValue(item?.elementUUID) ?? index}`));
  return isPlainObject(value) ? mapValues(value as object, (item, key) => replaceTemplates(item, replace, `${path}/${key}`)) : value;
}

/** Divides an action into its texts and everything else. */
function divide(action: Step) {
  const texts = new Map<string, string>();
  const frame = replaceTemplates(action, (template, path) => {
    texts.set(path, toText(template));
    return null;
  });
  return { texts, frame };
}

export interface Merged<Value> {
  merged: Value;
  /** Whether a text has both versions of a line, one below the other. */
  hasBothVersions: boolean;
}

/** Merges the texts of an action by their lines. If both users have changed anything else in it, `mine` wins. */
export function mergeAction<Action extends Step>(former: Step, mine: Action, theirs: Action): Merged<Action> {
  if (isEqual(former, theirs) || isEqual(mine, theirs)) return { merged: mine, hasBothVersions: false };
  if (isEqual(former, mine)) return { merged: theirs, hasBothVersions: false };
  const [before, own, others] = [former, mine, theirs].map(divide);
  const isMissing = [...own.texts].some(([path, text]) => text !== (before.texts.get(path) ?? '') && !others.texts.has(path));
  let hasBothVersions = false;
  const merged = replaceTemplates(isEqual(before.frame, own.frame) && !isMissing ? theirs : mine, (template, path) => {
    const versions = [before, own, others].map(({ texts }) => ({ text: texts.get(path) ?? '', textType: textTypes.PLAIN }));
    if (!own.texts.has(path) || !others.texts.has(path)) return template;
    const { conflicts, withBoth } = mergeTexts(versions[0], versions[1], versions[2]);
    hasBothVersions ||= conflicts.length > 0;
    return toTemplate(withBoth.text);
  });
  return { merged: merged as Action, hasBothVersions };
}

/** Merges an automation. Different users may change different actions, or lines of the same message, at the same time. */
export function mergeAutomation<Edited extends object>(former: Edited, mine: Edited, theirs: Edited): Merged<Edited> {
  let hasBothVersions = false;
  const merge = mergeWithItems(['actions'], (before, own, others) => {
    const result = mergeAction((before ?? {}) as Step, own as AutomationAction, others as AutomationAction);
    hasBothVersions ||= result.hasBothVersions;
    return result.merged;
  });
  return { merged: merge(former, mine, theirs) as Edited, hasBothVersions };
}

/** Tells the user that a text has both versions of a line. `name` is the automation or action. */
export const tellBothVersions = ($injector: Injector, name: string) =>
  $injector.get('ToastService').create({
    type: 'warning',
    message: $injector.get('$translate').instant('STORE.ERROR_MESSAGES.TEXTS_OF_BOTH_WERE_KEPT', { displayString: name }),
    showOkayButton: true,
  });
