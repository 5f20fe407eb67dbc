import type { ExpressionContext, Step } from '../../shared/automations/steps';
import type { AutomationTexts } from '../contracts';

/** A step as shown by the editor, by a run and by the placeholder picker. */
interface StepRow {
  icon: string;
  title: string;
  subTitle: string | null;
}

export const describeTrigger = (texts: AutomationTexts, trigger: Step): StepRow => ({
  icon: texts.getTriggerIconClassNames(trigger),
  title: texts.getTriggerTitle(trigger),
  subTitle: texts.getListContextForStep({ step: trigger }),
});

export const describeAction = (texts: AutomationTexts, action: Step, context: ExpressionContext): StepRow => ({
  icon: texts.getActionIconClassNames(action),
  title: texts.getActionTitle(action),
  subTitle: texts.getListContextForStep({ step: action, context }),
});
