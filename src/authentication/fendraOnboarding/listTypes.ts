/** The types of lists that the setup offers. Names are translation ids. */

import type { ElementCategoryName } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { PreAppSetupListTypeId } from '../contracts';

/**
 * Describes one choice in the setup. The step that asks for entries uses the item names, and the
 * following step builds the list's fields from the primary title and the suggestions.
 */
export interface PreAppSetupListType {
  /**
   * Must equal the key in preAppSetupListTypes, because the setup passes on only this id and later
   * looks the type up by it.
   */
  id: PreAppSetupListTypeId;
  titleTranslateId: TextId;
  /**
   * For 'clients' and 'travel_places' the translated item names are stored with the list. For
   * 'tasks' null is stored instead, and for 'custom' the user types both names, so there this text
   * only fills the placeholder.
   */
  itemNamesSingularTranslateId: TextId;
  itemNamesPluralTranslateId: TextId;
  /**
   * Names the text field that every new list starts with and that holds the titles of its entries.
   */
  primaryElementTitleTranslateId: TextId;
  iconClassName?: string;
  /**
   * Maps the text id of a field's name to its type. The fields are offered in the order of the
   * keys, so for 'tasks' PRIORITY comes first and ASSIGNEE last.
   */
  suggestions: Record<string, ElementCategoryName>;
}

/**
 * The setup compares suggestion keys with this id and builds a stage element for a match instead
 * of an ordinary one. 'tasks' does not list it, since that type gets its stage without being
 * asked.
 */
export const STAGE = 'NEW_LIST_TEMPLATE.ELEMENTS.STAGE';

/**
 * The order of the entries is the order in which the setup offers the types.
 */
export const preAppSetupListTypes: Record<PreAppSetupListTypeId, PreAppSetupListType> = {
  clients: {
    id: 'clients',
    titleTranslateId: 'PRE_APP_SETUP.LIST_TYPES.CLIENTS.ITEM_NAMES_PLURAL',
    itemNamesSingularTranslateId: 'PRE_APP_SETUP.LIST_TYPES.CLIENTS.ITEM_NAMES_SINGULAR',
    itemNamesPluralTranslateId: 'PRE_APP_SETUP.LIST_TYPES.CLIENTS.ITEM_NAMES_PLURAL',
    primaryElementTitleTranslateId: 'PROFILE.SETTINGS.FULL_NAME',
    suggestions: {
      ADDRESS: 'Textfield',
      PHONE_NUMBER: 'Textfield',
      'PRE_APP_SETUP.EMAIL': 'Textfield',
      'PRE_APP_SETUP.LAST_CONTACTED': 'Date',
      ATTACHMENTS: 'Textfield',
      'PRE_APP_SETUP.SOURCE': 'Categories',
    },
  },
  tasks: {
    id: 'tasks',
    titleTranslateId: 'PRE_APP_SETUP.LIST_TYPES.TASKS.ITEM_NAMES_PLURAL',
    itemNamesSingularTranslateId: 'PRE_APP_SETUP.LIST_TYPES.TASKS.ITEM_NAMES_SINGULAR',
    itemNamesPluralTranslateId: 'PRE_APP_SETUP.LIST_TYPES.TASKS.ITEM_NAMES_PLURAL',
    primaryElementTitleTranslateId: 'NEW_LIST_TEMPLATE.ELEMENTS.TITLE',
    suggestions: { PRIORITY: 'Categories', DEADLINE: 'Date', ASSETS: 'Files', TASK_TAGS: 'Categories', ASSIGNEE: 'Persons' },
  },
  travel_places: {
    id: 'travel_places',
    titleTranslateId: 'PRE_APP_SETUP.LIST_TYPES.TRAVEL_PLACES.ITEM_NAMES_PLURAL',
    itemNamesSingularTranslateId: 'PRE_APP_SETUP.LIST_TYPES.TRAVEL_PLACES.ITEM_NAMES_SINGULAR',
    itemNamesPluralTranslateId: 'PRE_APP_SETUP.LIST_TYPES.TRAVEL_PLACES.ITEM_NAMES_PLURAL',
    primaryElementTitleTranslateId: 'PRE_APP_SETUP.LOCATION',
    suggestions: {
      COUNTRY: 'Textfield',
      'OAUTH.CLIENT_DETAILS.CLIENT_URL_TITLE': 'Link',
      'PRE_APP_SETUP.TRAVEL_BUDGET': 'Number',
      IMAGES: 'Files',
    },
  },
  custom: {
    id: 'custom',
    titleTranslateId: 'PRE_APP_SETUP.LIST_TYPES.ADD_YOUR_OWN.TITLE',
    itemNamesSingularTranslateId: 'PRE_APP_SETUP.LIST_TYPES.ADD_YOUR_OWN.ITEM_NAMES_SINGULAR',
    itemNamesPluralTranslateId: 'PRE_APP_SETUP.LIST_TYPES.ADD_YOUR_OWN.ITEM_NAMES_PLURAL',
    primaryElementTitleTranslateId: 'NEW_LIST_TEMPLATE.ELEMENTS.TITLE',
    iconClassName: 'tvi tvi-add',
    suggestions: {
      [STAGE]: 'Categories',
      'NEW_LIST_TEMPLATE.ELEMENTS.DESCRIPTION': 'Textfield',
      'NEW_LIST_TEMPLATE.ELEMENTS.DUE_DATE': 'Date',
      'NEW_LIST_TEMPLATE.ELEMENTS.ASSIGNED_TO': 'Persons',
      'NEW_LIST_TEMPLATE.ELEMENTS.NOTES': 'Textfield',
    },
  },
};

/** The types that the user can select for an additional field, each with an example name. */
export const ownElementPlaceholders: Partial<Record<ElementCategoryName, string>> = {
  Textfield: 'PRE_APP_SETUP.ELEMENT_NAME_PLACEHOLDER.E_G_DESCRIPTION',
  Number: 'PRE_APP_SETUP.ELEMENT_NAME_PLACEHOLDER.E_G_COST',
  Link: 'PRE_APP_SETUP.ELEMENT_NAME_PLACEHOLDER.E_G_VIDEO_LINK',
  Date: 'PRE_APP_SETUP.ELEMENT_NAME_PLACEHOLDER.E_G_START_DATE',
  Checkbox: 'PRE_APP_SETUP.ELEMENT_NAME_PLACEHOLDER.E_G_SENT_OUT_INVITATION',
  Categories: 'PRE_APP_SETUP.ELEMENT_NAME_PLACEHOLDER.E_G_CATEGORY',
  Persons: 'PRE_APP_SETUP.ELEMENT_NAME_PLACEHOLDER.E_G_PERSON_IN_CHARGE',
  Files: 'PRE_APP_SETUP.ELEMENT_NAME_PLACEHOLDER.E_G_PICTURES',
};
