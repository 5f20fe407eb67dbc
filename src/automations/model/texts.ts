/*
 * Supplies the display texts and icons of automations: titles, descriptions and icon classes for
 * triggers and actions, a text that names the list of a step, and the summary and outcome of an
 * automation. Two constant tables map a step type to translation ids and an icon, and makeTexts
 * returns functions that look a type up and translate at call time. Titles and icons fall back to
 * fixed values for a type without a row, while descriptions become null.
 */
import type { Injector } from '../../framework/injectables';
import { actionTypes, getListIdFromStep, type Step, triggerTypes } from '../../shared/automations/steps';
import type { TextId } from '../../shared/textIds';
import type { AutomationTexts } from '../contracts';

/**
 * Partial makes a lookup possibly undefined, which forces the callers to handle a step type that
 * has no row.
 */
type Table = Partial<Record<string, { title: TextId; description?: TextId; icon: string }>>;

const triggers: Table = {
  [triggerTypes.MATCHED_ENTRY]: {
    title: 'AUTOMATION_TRIGGER_MATCHED_ENTRY_TITLE',
    description: 'AUTOMATION_TRIGGER_MATCHED_ENTRY_DESCRIPTION',
    icon: 'tvi tvi-filter',
  },
  [triggerTypes.CREATED_ENTRY]: {
    title: 'AUTOMATION_TRIGGER_CREATED_ENTRY_TITLE',
    description: 'AUTOMATION_TRIGGER_CREATED_ENTRY_DESCRIPTION',
    icon: 'tvi tvi-add',
  },
  [triggerTypes.UPDATED_ENTRY]: {
    title: 'AUTOMATION_TRIGGER_UPDATED_ENTRY_TITLE',
    description: 'AUTOMATION_TRIGGER_UPDATED_ENTRY_DESCRIPTION',
    icon: 'tvi tvi-edit',
  },
};

const actions: Table = {
  [actionTypes.CREATE_ENTRY]: { title: 'AUTOMATION_ACTION_CREATE_ENTRY_TITLE', icon: 'tvi tvi-box-sub-add' },
  [actionTypes.UPDATE_ENTRY]: {
    title: 'AUTOMATION_ACTION_UPDATE_ENTRY_TITLE',
    description: 'AUTOMATION_ACTION_UPDATE_ENTRY_DESCRIPTION',
    icon: 'tvi tvi-edit',
  },
  [actionTypes.DEPRECATE_ENTRY]: { title: 'AUTOMATION_ACTION_DEPRECATE_ENTRY_TITLE', icon: 'tvi tvi-archive' },
  [actionTypes.CREATE_ENTRY_COMMENT]: { title: 'AUTOMATION_ACTION_CREATE_ENTRY_COMMENT_TITLE', icon: 'tvi tvi-comments' },
};

export function makeTexts($injector: Injector): AutomationTexts {
  const $translate = $injector.get('$translate');
  const { listsById$ } = $injector.get('WorkspacesAndListsLiveCache');
  // Gives null for a missing id instead of calling $translate, so that callers can add their own
  // fallback with ??.
  const translate = (id: TextId | undefined) => (id ? $translate.instant(id) : null);
  // A step without a type, or with one that the table lacks, ends at the fixed English text.
  const getTriggerTitle = ({ type = '' }: Step) => translate(triggers[type]?.title) ?? 'Unknown Trigger';
  const getActionTitle = ({ type = '' }: Step) => translate(actions[type]?.title) ?? 'Unknown Action';

  return {
    getTriggerTitle,
    getTriggerIconClassNames: ({ type = '' }) => triggers[type]?.icon ?? 'tvi tvi-choose-type',
    // Null covers both an unknown type and a row without a description, such as the one for
    // CREATE_ENTRY among the actions.
    getTriggerDescription: ({ type = '' }) => translate(triggers[type]?.description),
    getActionTitle,
    getActionIconClassNames: ({ type = '' }) => actions[type]?.icon ?? 'tvi tvi-choose-type',
    getActionDescription: ({ type = '' }) => translate(actions[type]?.description),

    getListContextForStep(parameters) {
      const listId = getListIdFromStep(parameters);
      if (listId === null) return null;
      // Reads the cache once per call, so the text does not follow a later change of the list by
      // itself.
      const list = listsById$.getValue()[listId];
      const name = $injector.get('SharedAppLogic').getListName(list);
      // the name of a missing list says that it was not found
      return list ? $translate.instant('AUTOMATION_IN_LIST', { list: name }) : name;
    },

    getAutomationDescription(automation) {
      // A description of the automation's own wins. Otherwise the titles are joined in order: a
      // trigger with two actions gives three titles separated by commas, and missing actions leave
      // just the trigger title. Without a trigger the result is null, even if there are actions.
      if (automation?.description) return automation.description;
      return automation?.trigger
        ? [getTriggerTitle(automation.trigger), ...(automation.actions ?? []).map(getActionTitle)].join(', ')
        : null;
    },

    getAutomationActivityIconClassNames: ({ changedData }) =>
      changedData?.failedAction ? 'fa fa-times-circle tavrin-color-dangerzone' : 'fa fa-check-circle tavrin-color-success',
    getAutomationActivityTitle: ({ changedData }) =>
      $translate.instant(changedData?.failedAction ? 'AUTOMATION_ACTIVITY_FAILED_TITLE' : 'AUTOMATION_ACTIVITY_SUCCESS_TITLE'),
  };
}
