import { ignoreCancel } from '../../../binding/ignoreCancel';
import type { Injector } from '../../../framework/injectables';
import { textTypes } from '../../../shared/constants/texts';
import { mergeFormPart } from '../../../shared/utils/entries/mergeChanges';

type Part = Record<string, unknown>;
const textKeys = ['title', 'text', 'description', 'placeholder', 'submitButtonText'];

/**
 * Merges a page or question that was edited in a dialog with the changes that others have made meanwhile. If both have changed the
 * same text, asks the user which version to keep.
 */
export async function mergeEdit<Edited extends object>($injector: Injector, former: object, edited: Edited, present: object) {
  const merged = { ...(mergeFormPart(former, edited, present) as Part) };
  for (const key of textKeys) {
    const [before, own, theirs] = [former, edited, present].map((part) => ((part as Part)[key] ?? '') as string);
    if (own === before || own === theirs || before === theirs) continue;
    const makeDialog = $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'ChangedTextDialog');
    const toText = (text: string) => ({ text, textType: textTypes.PLAIN });
    const dialog = await makeDialog({ own: toText(own), present: toText(theirs) });
    if (!(await ignoreCancel(dialog.open({ mode: 'modal' })))) merged[key] = theirs;
  }
  return merged as Edited;
}
