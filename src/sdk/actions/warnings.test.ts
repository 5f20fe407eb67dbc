import { expect, it } from 'vitest';
import { newTextsIn } from './warnings';

it('finds the new texts of a view in any language, without markup, settings and the conditions of filters', () => {
  const page = (title: string, text = '<p>Thanks</p>') => ({ key: 'page-1', title, text, textType: 'html' });
  const widget = (title: string) => ({
    type: 'chart',
    title,
    settings: { filter: { AND: { TERMS: [{ modus: 'contains', text: 'oak' }] } } },
  });
  const former = { settings: { pages: [page('Old title')], widgets: [widget('Tasks')] } };
  const changed = {
    name: 'Harbour',
    isPublic: true,
    settings: {
      pages: [
        {
          ...page('ようこそ', '<p>See you</p><p>at the &lt;harbour&gt;</p>'),
          submitButtonText: 'Send',
          controls: [{ type: 'textInput', placeholder: 'Postcode', pattern: '[0-9]+', patternErrorMessage: 'Digits only' }],
        },
        page('Old title'),
      ],
      widgets: [widget('Tasks'), widget('Pace')],
    },
  };
  expect(newTextsIn(changed, former)).toBe('Harbour\nようこそ\nSee you\nat the <harbour>\nSend\nPostcode\nDigits only\nPace');
});
