import { isEqual } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { textTypes } from '../../shared/constants/texts';

const toText = (value: object) => ({ text: JSON.stringify(value), textType: textTypes.PLAIN });

/** Returns what the user has edited in an earlier dialog and not saved, and the version that it is based on. */
export function readEditDraft<Value extends object>($injector: Injector, key: string, stored: Value): Record<'former' | 'edited', Value> {
  const draft = $injector.get('TextDrafts').get(key);
  return draft?.former ? { former: JSON.parse(draft.former.text), edited: JSON.parse(draft.text) } : { former: stored, edited: stored };
}

/** Keeps a draft of an edit until the user closes the dialog. The draft stays if the page ends. */
export function keepEditDraft<Value extends object>(
  $injector: Injector,
  scope: angular.IScope,
  { key, edited$, getFormer }: { key: string; edited$: ReadOnlyObservableValue<Value>; getFormer: () => Value },
) {
  const drafts = $injector.get('TextDrafts');
  const stop = edited$.onChange((edited) => {
    const former = getFormer();
    // without undefined values, which are no changes
    if (isEqual(toText(edited), toText(former))) drafts.remove(key);
    else drafts.set(key, { ...toText(edited), former: toText(former) });
  });
  onScopeEnd(scope, stop);
  return {
    remove() {
      stop();
      drafts.remove(key);
    },
  };
}
