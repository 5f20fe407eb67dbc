import { expect, test } from 'vitest';
import { lazyDialogKit } from '../testing/lazyDialogs';
import './richTextLinks.dialogs';

test.each([
  ['RichTextAddLinkDialog', { selectedText: 'the plan' }, { linkName: 'the plan', linkUrl: ' a.example' }],
  ['RichTextAddLinkDialog', undefined, { linkName: ' a.example', linkUrl: ' a.example' }],
  ['RichTextAddImageDialog', { selectedText: '' }, { linkName: '', linkUrl: ' a.example' }],
  ['RichTextEmbedExternalLinkDialog', undefined, { linkName: '', linkUrl: ' a.example' }],
] as const)('%s with %j', async (name, params, result) => {
  const { get, until, box, click, type, follow, settle, closed } = lazyDialogKit();
  const outcome = follow(get(name as 'RichTextAddLinkDialog')(params).open());
  await until(() => expect(box().find('input').length).toBeGreaterThan(0));

  click('.tavrin-button-primary');
  await settle();
  type('Java\tScript:alert(1)');
  click('.tavrin-button-primary');
  await until(() => expect(box().find('[role=alert]')).toHaveLength(1));
  type(' a.example');
  await until(() => expect(box().find('[role=alert]')).toHaveLength(0));
  expect(outcome).toEqual({});
  click('.tavrin-button-primary');
  await until(() => expect(outcome).toEqual({ result }));
  await closed();
});
