import { CODES, type ElementCategoryName, type List, type ListElement, type Workspace } from '../src/shared/records';
import { publishList } from './access/sharing';
import { makeElement } from './lists/elementChanges';
import { categoryIdOf, elementsOf } from './lists/elements';
import { makeList } from './lists/lists';
import { makeView } from './lists/views';

const titleOf = (list: List) => elementsOf(list.id).find(({ isPrimary }) => isPrimary) as ListElement;
const ask = (type: string, title: string, { id }: ListElement, settings: object = {}) => ({
  key: crypto.randomUUID(),
  type,
  title,
  elementId: id,
  ...settings,
});

function publishForm(list: List, name: string, settings: Record<string, unknown>) {
  publishList(list, 'writeOnlyListUser');
  return makeView({ listId: list.id }, { type: CODES.viewTypes.FORM, name, isPublic: true, settings });
}

/** A public form of three pages with a rule, and a second public list whose form is its subform. */
export function seedForms(workspace: Omit<Workspace, 'lists'>) {
  const vessels = makeList(workspace, { name: 'Vessels' });
  const subform = publishForm(vessels, 'New vessel', {
    pages: [{ key: 'vessel', title: 'Your vessel', controls: [ask('textInput', 'Its name', titleOf(vessels), { required: true })] }],
  });

  const requests = makeList(workspace, { name: 'Berth requests' });
  const field = (name: string, category: ElementCategoryName, elementData = {}) =>
    makeElement(requests, { name, elementcategory: categoryIdOf(category), elementData });
  const options = ['Water', 'Shore power', 'Crane'].map((title) => ({ key: title, title, value: title }));
  const needs = ask('multipleChoiceTextInput', 'What do you need?', field('Needs', 'Textfield'), { options, multiple: true });
  const weight = ask('numberInput', 'How many tonnes does the crane lift?', field('Weight', 'Number'), { min: 0, max: 40 });
  const needsCrane = {
    AND: { TERMS: [{ elementId: needs.elementId, modus: CODES.filterTermModi.CONTAINS, negated: false, text: 'Crane' }] },
  };

  publishForm(requests, 'Request a berth', {
    showProgress: true,
    pages: [
      {
        key: 'you',
        title: 'Request a berth',
        text: 'The harbour office answers within two days.',
        controls: [
          ask('textInput', 'Your name', titleOf(requests), { required: true }),
          ask('emailInput', 'Your e-mail address', field('E-mail', 'Textfield'), { required: true, sendConfirmationEmail: true }),
        ],
      },
      {
        key: 'stay',
        title: 'Your stay',
        controls: [
          ask('referencesInput', 'Which vessel?', field('Vessel', 'References', { childListUUID: vessels.uuid }), {
            allowCreation: true,
            formViewUUID: subform.uuid,
            placeholder: 'Add a vessel',
          }),
          ask('dateInput', 'When?', field('Stay', 'Date'), { required: true, showEndDate: true }),
          needs,
          weight,
        ],
        conditionalLogic: [{ key: 'crane', filter: needsCrane, action: { type: 'showControl', targetControlKey: weight.key } }],
      },
      {
        key: 'end',
        title: 'Nearly done',
        controls: [
          ask('fileInput', 'Proof of insurance', field('Insurance', 'Files')),
          ask('checkboxInput', 'Harbour rules', field('Rules accepted', 'Checkbox'), { required: true, placeholder: 'I accept them.' }),
        ],
      },
    ],
  });
}
