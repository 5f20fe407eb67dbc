import { languages } from '../../src/shared/constants/languages';
import { callersLanguage, textsIn } from '../http/translate';

/** The texts with the translations of these names. Clients show the same texts elsewhere. */
const textIds = {
  Agenda: 'USER_VIEW_NAMES.USER_AGENDA',
  All: 'USER_VIEW_NAMES.USER_ALL',
  'Assigned to': 'NEW_LIST_TEMPLATE.ELEMENTS.ASSIGNED_TO',
  'Assigned to me': 'ASSIGNED_TO_ME',
  'Bar chart': 'USER_VIEW_NAMES.USER_GROUPED_BAR_CHART',
  Blocks: 'OUTLINE.BLOCKS',
  Board: 'VIEW_MODI.KANBAN',
  Calendar: 'VIEW_MODI.CALENDAR',
  'Changed at': 'ELEMENTCATEGORIES.UPDATED_AT',
  'Changed by': 'ELEMENTCATEGORIES.UPDATED_BY',
  Chart: 'WIDGETS.CHART',
  Checklists: 'CHECKLISTS',
  Comments: 'ACTIVITIES.COMMENTS',
  'Created at': 'ELEMENTCATEGORIES.CREATED_AT',
  'Created by': 'ELEMENTCATEGORIES.CREATED_BY',
  Dashboard: 'USER_VIEW_NAMES.USER_WIDGETS',
  'Diary date': 'OUTLINE.DIARY_DATE',
  Done: 'NEW_LIST_TEMPLATE.STAGE_CATEGORIES.DONE',
  'Due date': 'NEW_LIST_TEMPLATE.ELEMENTS.DUE_DATE',
  Files: 'ELEMENTCATEGORIES.FILES',
  Form: 'VIEW_MODI.FORM',
  Hierarchy: 'VIEW_MODI.HIERARCHY',
  'In progress': 'NEW_LIST_TEMPLATE.STAGE_CATEGORIES.IN_PROGRESS',
  Inbox: 'INBOX',
  List: 'VIEW_MODI.LIST',
  'Mind map': 'VIEW_MODI.MINDMAP',
  'My notebook': 'OUTLINE.MY_NOTEBOOK',
  'My workspace': 'DEFAULT_WORKSPACE_NAME',
  No: 'BUTTONS.NO',
  Notes: 'NEW_LIST_TEMPLATE.ELEMENTS.NOTES',
  Outline: 'VIEW_MODI.OUTLINE',
  Pages: 'WIKI_VIEW.PAGES',
  'Pie chart': 'USER_VIEW_NAMES.USER_GROUPED_PIE_CHART',
  'Referenced by': 'OUTLINE.GRAPH.INCOMING',
  References: 'ELEMENTCATEGORIES.REFERENCES',
  'Removed at': 'ELEMENTCATEGORIES.DEPRECATED_AT',
  'Removed by': 'ELEMENTCATEGORIES.DEPRECATED_BY',
  'Resource planning': 'USER_VIEW_NAMES.USER_RESOURCE_PLANNING',
  Status: 'WIDGETS.STATUS',
  Summary: 'CHECKOUT.SUMMARY',
  Table: 'VIEW_MODI.TABLE',
  Tags: 'TASK_TAGS',
  Tasks: 'TASKS',
  'Thank you': 'THANK_YOU',
  Timeline: 'VIEW_MODI.GANTT',
  Title: 'NEW_LIST_TEMPLATE.ELEMENTS.TITLE',
  'To do': 'NEW_LIST_TEMPLATE.STAGE_CATEGORIES.TODO',
  Today: 'USER_VIEW_NAMES.USER_TODAY',
  Untitled: 'LIST_ENTRIES.UNTITLED_ENTRY',
  'Verified at': 'OUTLINE.COLUMNS.VERIFIED',
  View: 'VIEW',
  Yes: 'BUTTONS.YES',
  'Your answers have arrived.': 'FORM_SUBMIT_SUCCESS',
  checked: 'CHECKED',
  unchecked: 'UNCHECKED',
} as const;

export type DefaultName = keyof typeof textIds;

/**
 * Translates a word that the server writes for users. Names of new fields, options and views are stored, because users may change them,
 * so the language of the user who causes their creation decides.
 */
export function defaultName(name: DefaultName): string {
  const language = callersLanguage();
  return (language !== languages.en.key && textsIn(language)[textIds[name]]) || name;
}
