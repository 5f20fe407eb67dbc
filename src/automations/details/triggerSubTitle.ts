/*
 * Builds the subtitle of a trigger. A trigger for matched entries that has a list gets a sentence
 * with its two filters, for which the elements of the list are loaded first. Other triggers get
 * only the list context from the service.
 */
import type { Injector } from '../../framework/injectables';
import { getFilterOfTrigger, getListIdFromStep, type Step, triggerTypes } from '../../shared/automations/steps';

/** Returns the name of the trigger's list and a description of its filters. */
export async function getSubTitleForTrigger($injector: Injector, trigger: Step | undefined): Promise<string | null> {
  const listId = getListIdFromStep({ step: trigger });
  // An undefined trigger also takes this path.
  if (trigger?.type !== triggerTypes.MATCHED_ENTRY || !listId)
    return $injector.get('AutomationService').getListContextForStep({ step: trigger });

  const $translate = $injector.get('$translate');
  const list = $injector.get('WorkspacesAndListsLiveCache').listsById$.getValue()[listId];
  const elements = await $injector
    .get('TavrinStore')
    .elements({ listId })
    .load()
    .catch((error) => console.error(error));
  // A failed load has been logged above and yields undefined, so there is no subtitle instead of
  // an error.
  if (!elements) return null;

  const [fromFilter, toFilter] = await Promise.all(
    (['fromFilter', 'toFilter'] as const).map((side) => {
      const filterTree = getFilterOfTrigger(trigger, side);
      return filterTree && $injector.get('stringifyFilterTree')({ filterTree, elements, list });
    }),
  );
  const any = $translate.instant('AUTOMATION_FILTER_ANY');
  const values = { list: $injector.get('SharedAppLogic').getListName(list), fromFilter: fromFilter || any, toFilter: toFilter || any };
  // If only one filter has a text, a translation key for that side is used. With both or neither,
  // the last key applies, and with neither, both values hold the text for "any".
  if (toFilter && !fromFilter) return $translate.instant('AUTOMATION_TRIGGER_MATCHED_ENTRY_TO_FILTER_SERIALIZATION', values);
  if (fromFilter && !toFilter) return $translate.instant('AUTOMATION_TRIGGER_MATCHED_ENTRY_FROM_FILTER_SERIALIZATION', values);
  return $translate.instant('AUTOMATION_TRIGGER_MATCHED_ENTRY_FROM_FILTER_TO_FILTER_SERIALIZATION', values);
}
