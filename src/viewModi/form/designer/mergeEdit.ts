import { omitBy } from 'lodash-es';
import { ignoreCancel } from '../../../binding/ignoreCancel';
import type { Injector } from '../../../framework/injectables';
import { textTypes } from '../../../shared/constants/texts';
import { mergeFormPart } from '../../../shared/utils/entries/mergeChanges';
import { mergePartTexts } from '../../../shared/utils/entries/mergeViewSettings';

type Part = Record<string, unknown>;
const textKeys = ['title', 'text', 'description', 'placeholder', 'submitButtonText'];

/**
 * Merges a page or question that was edited in a dialog with the changes that others have made meanwhile. If both have changed the
 * same paragraph or title, asks the user which version to keep.
 */
export async function mergeEdit<Edited extends object>($injector: Injector, former: object, edited: Edited, present: object) {
  // the dialogs add blank values for what is missing, which must not replace what others have added
  const isAddedBlank = (value: unknown, key: string) => !value && !(key in former) && key in present;
  const merged = { ...(mergeFormPart(former, omitBy(edited, isAddedBlank), present) as Part) };
  for (const key of textKeys) {
    const [before, own, theirs] = [former, edited, present].map((part) => ((part as Part)[key] ?? '') as string);
    if (own === before || own === theirs || before === theirs) continue;
    const texts = key === 'text' ? mergePartTexts(former, edited, present) : null;
    merged[key] = texts?.withMine.text ?? own;
    if (texts?.conflicts.length === 0) continue;
    const makeDialog = $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'ChangedTextDialog');
    const toText = (text: string) => ({ text, textType: textTypes.PLAIN });
    const versions = { own: texts?.withMine ?? toText(own), present: texts?.withTheirs ?? toText(theirs) };
    const ask = async () => (await makeDialog(versions)).open({ mode: 'modal' });
    let keepsOwn: boolean | undefined;
    // The dialog of the edit has closed, so the user cannot continue there, and must choose.
    while (keepsOwn === undefined) keepsOwn = await ignoreCancel(ask());
    if (!keepsOwn) merged[key] = versions.present.text;
  }
  return merged as Edited;
}
