import type { Injector } from '../../framework/injectables';
import type { ObservableValue, ReadOnlyObservableValue } from '../contracts';
import { onScopeEnd } from '../screen';
import { offerLostTexts } from './lostTexts';

/** Resets an input, and returns what the user has typed there. */
export function takeTyped(text$: ObservableValue<string>, stored: string): string {
  const typed = text$.getValue();
  text$.setValue(stored);
  return typed === stored ? '' : typed;
}

const takeTextsEvent = 'tavrin-take-typed-texts';

/** Lets a field that saves its text itself pass it on if the right to save it ends. `take` resets the field. */
export const onTakeTexts = (scope: angular.IScope, take: () => string) =>
  void scope.$on(takeTextsEvent, (_event, texts: string[]) => texts.push(take()));

/** Returns what the user has typed into such fields below the scope, and resets them. */
export function takeTextsBelow(scope: angular.IScope): readonly string[] {
  const texts: string[] = [];
  scope.$broadcast(takeTextsEvent, texts);
  return texts;
}

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  /** Whether the user may save the text. */
  isAllowed$: ReadOnlyObservableValue<boolean | undefined>;
  getName(): string;
  /** The list that the text belongs to, which the user may lose before the right. */
  listId?: number;
  /** Returns what the user has typed and not saved, and resets it. Descriptions are included anyway. */
  takeTexts?(): readonly string[];
}

/**
 * Shows what the user has typed if they lose the right to save it, or the list. Call this in the controller, because the template then
 * removes the fields, which would save them.
 */
export function offerTextWithoutRight({ $injector, scope, isAllowed$, getName, listId, takeTexts = () => [] }: Options) {
  const offer = () => offerLostTexts($injector, getName(), [...takeTexts(), ...takeTextsBelow(scope)]);
  scope.$on('tavrin-list-lost', (_event, id) => id === listId && offer());
  onScopeEnd(
    scope,
    isAllowed$.onChange((isAllowed, wasAllowed) => {
      if (wasAllowed && !isAllowed) offer();
    }),
  );
}
