import { isEqual } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { onScopeEnd } from '../../binding/screen';
import { removeDraft, toDraftText } from '../../binding/texts/valueDraft';
import type { Injector } from '../../framework/injectables';
import type { Step } from '../../shared/automations/steps';

/** Names the draft of an action while its own dialog is open. `automation` is absent for a new one. */
export const actionDraftKey = (organizationId: number, automation: string | undefined, { uuid, type }: Step) =>
  `automation-action-${organizationId}-${automation ?? 'new'}-${uuid ?? type}`;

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
    if (isEqual(toDraftText(edited), toDraftText(former))) drafts.remove(key);
    else drafts.set(key, { ...toDraftText(edited), former: toDraftText(former) });
  });
  onScopeEnd(scope, stop);
  return {
    remove() {
      stop();
      removeDraft($injector, key);
    },
  };
}
