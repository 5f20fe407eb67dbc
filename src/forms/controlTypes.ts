import { textTypes } from '../shared/constants/texts';
import { apps } from '../shared/editions';
import { ELEMENT_CATEGORIES, type ElementCategory } from '../shared/records';
import type { FormControlDefinition } from './contracts';

export const defaultMaxFileSize = 2 * 1024 * 1024;

type Row = Omit<FormControlDefinition, 'component' | 'settingsComponent' | 'elementcategory'> & { category?: ElementCategory['name'] };

const required = false;

const rows: Row[] = [
  {
    type: 'textOutput',
    sortOrder: 4,
    translateId: 'TEXT_OUTPUT_CONTROL',
    descriptionTranslateId: 'TEXT_OUTPUT_CONTROL_DESCRIPTION',
    iconClassNames: 'tvi tvi-text',
    defaults: {},
  },
  {
    type: 'textInput',
    sortOrder: 1,
    category: 'Textfield',
    translateId: 'ELEMENTCATEGORIES.TEXTFIELD',
    descriptionTranslateId: 'TEXT_INPUT_CONTROL_DESCRIPTION',
    iconClassNames: 'tvi tvi-alignment-left',
    defaults: { required, multiline: false, textType: textTypes.PLAIN },
  },
  {
    type: 'multipleChoiceTextInput',
    sortOrder: 6,
    category: 'Textfield',
    translateId: 'MULTIPLE_CHOICE',
    descriptionTranslateId: 'MULTIPLE_CHOICE_DESCRIPTION',
    iconClassNames: 'tvi tvi-enumeration',
    defaults: { required, multiple: false, options: [], allowCustomOption: false },
  },
  {
    type: 'numberInput',
    sortOrder: 3,
    category: 'Number',
    translateId: 'ELEMENTCATEGORIES.NUMBER',
    descriptionTranslateId: 'NUMBER_INPUT_CONTROL_DESCRIPTION',
    iconClassNames: 'tvi tvi-number',
    defaults: { required, min: null, max: null, uiType: 'number' },
  },
  {
    type: 'dateInput',
    sortOrder: 4,
    category: 'Date',
    translateId: 'ELEMENTCATEGORIES.DATE',
    descriptionTranslateId: 'DATE_INPUT_CONTORL_DESCRIPTION',
    iconClassNames: 'tvi tvi-calendar',
    defaults: { required, showHasTime: false, showEndDate: false, showDuration: false },
  },
  {
    type: 'fileInput',
    sortOrder: 5,
    category: 'Files',
    translateId: 'ATTACHMENTS',
    descriptionTranslateId: 'FILE_INPUT_CONTROL_DESCRIPTION',
    iconClassNames: 'tvi tvi-attachment',
    defaults: { required, multiple: false, maxFileSize: defaultMaxFileSize, allowDrawings: true },
  },
  {
    type: 'checkboxInput',
    sortOrder: 2,
    category: 'Checkbox',
    translateId: 'ELEMENTCATEGORIES.CHECKBOX',
    descriptionTranslateId: 'CHECKBOX_INPUT_CONTROL_DESCRIPTION',
    iconClassNames: 'tvi tvi-checkbox',
    defaults: { required, defaultValue: false },
  },
  {
    type: 'referencesInput',
    sortOrder: 7,
    category: 'References',
    translateId: 'REFERENCES',
    descriptionTranslateId: 'REFERENCES_INPUT_CONTROL_DESCRIPTION',
    iconClassNames: 'tvi tvi-move',
    defaults: {
      required,
      filterUUID: null,
      formViewUUID: null,
      multiple: false,
      allowSearch: false,
      allowCreation: false,
      hiddenListElementUuids: [],
    },
  },
  {
    type: 'emailInput',
    sortOrder: 8,
    category: 'Textfield',
    translateId: 'EMAIL',
    descriptionTranslateId: 'EMAIL_INPUT_CONTROL_DESCRIPTION',
    iconClassNames: 'tvi tvi-mail',
    defaults: { required, validEmailDomains: [], sendConfirmationEmail: false },
  },
  {
    type: 'drawingInput',
    sortOrder: 5,
    category: 'Files',
    translateId: 'FILES.DRAWING',
    descriptionTranslateId: 'DRAWING_INPUT_CONTROL_DESCRIPTION',
    iconClassNames: 'tvi tvi-edit',
    defaults: { required, tools: ['clear', 'undoRedo', 'lineColorPicker', 'lineWidthSlider'] },
  },
  {
    type: 'categoriesInput',
    sortOrder: 9,
    category: 'Categories',
    translateId: 'CATEGORIES_INPUT_CONTROL',
    descriptionTranslateId: 'CATEGORIES_INPUT_CONTROL_DESCRIPTION',
    iconClassNames: 'tvi tvi-labels',
    defaults: { required, allowCreation: false },
  },
  {
    type: 'personsInput',
    sortOrder: 10,
    category: 'Persons',
    translateId: 'ELEMENTCATEGORIES.PERSONS',
    descriptionTranslateId: 'ELEMENTCATEGORIES_EXPLANATIONS.PERSONS',
    iconClassNames: 'tvi tvi-3members-o',
    defaults: { required, multiple: false },
  },
];

/**
 * The names of components follow from the type: `tavrinFormViewTextInputControl` shows "textInput", and
 * `tavrinFormViewTextInputControlSettings` edits it.
 */
export const getBuiltInControlTypes = (appType: string): FormControlDefinition[] =>
  rows.map(({ category, ...row }) => {
    const component = `tavrinFormView${row.type[0].toUpperCase()}${row.type.slice(1)}Control`;
    return {
      ...row,
      component,
      settingsComponent: `${component}Settings`,
      elementcategory: ELEMENT_CATEGORIES.find(({ name }) => name === category)?.id,
      hiddenInCreateFormDialog: row.type === 'personsInput' && appType !== apps.selvaro.type,
    };
  });
