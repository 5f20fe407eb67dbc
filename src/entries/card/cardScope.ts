import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import type { Injector } from '../../framework/injectables';
import type { ListElement, ListEntry, UserTag } from '../../shared/records';
import type { QueuedAction } from '../../shell/contracts';
import type { CardList } from './cardLists';
import type { TitleEdit } from './titleEdit';

/** Of the host's settings those that may change. */
type Looks = [maxListElements: any, imagePosition: string | undefined, checkboxPosition: string | undefined, isOneLine: unknown];

/**
 * What the parts of a card share: its scope. There may be hundreds on a screen, so it holds plain values, and functions that need
 * them take the card: an observable or a function of its own has only what someone follows.
 */
export interface CardScope extends angular.IScope, CardList {
  element: JQLite;
  /** As the host wrote them: `contracts/card.ts` lists them. */
  attributes: angular.IAttributes;
  transclude: angular.ITranscludeFunction;
  getLooks(): Looks;
  listEntry$: Observable<ListEntry>;
  openAsModal: boolean;

  notificationCount: number;
  userTags: UserTag[];
  reminders: any[];
  isSelected: boolean;
  queuedActions: QueuedAction[];
  image: { state: 'none' | 'loading' | 'loaded' | 'failed'; wanted?: string; source?: string };

  /** What was drawn last. */
  splitElements: ListElement[];
  classNames: readonly string[];
  followTime?: (now: any) => void;
  checkbox?: { element: JQLite; scope: angular.IScope };

  /** There from the first hover on. */
  taskCheckboxPosition$?: Observable<string>;
  /** There from the first hover or edit on. */
  titleEdit?: TitleEdit;
  badgeIsInEditMode$?: Observable<boolean>;
  getTitleEdit(): TitleEdit;
}

const nothing: never[] = [];

/** Made once for all cards. */
export function makeCardScopes($injector: Injector) {
  const $parse = $injector.get('$parse');
  const ObservableValue = $injector.get('ObservableValue');
  const CardLists = $injector.get('CardLists');
  const observe = $injector.get('tavgularObserveExpression');

  /** Reads the inputs, on the scope around the card. */
  return function setUp(card: CardScope, attributes: angular.IAttributes, redraw: (card: CardScope) => void) {
    const currentOf = (name: string) => {
      const value = $parse(attributes[name])(card.$parent);
      return ObservableValue.isObservable(value) ? value.getValue() : value;
    };
    const { list$, listElements$, taskData$, selectionModeIsActive$, mayEdit$ } = CardLists.follow(currentOf('list'));
    // one by one: the browser keeps an object that is filled by `Object.assign` in a much larger form
    card.list$ = list$;
    card.listElements$ = listElements$;
    card.taskData$ = taskData$;
    card.selectionModeIsActive$ = selectionModeIsActive$;
    card.mayEdit$ = mayEdit$;
    card.attributes = attributes;
    card.listEntry$ = ObservableValue(currentOf('listEntry'));
    card.notificationCount = 0;
    card.userTags = nothing;
    card.reminders = nothing;
    card.isSelected = false;
    card.queuedActions = nothing;
    card.image = { state: 'none' };
    card.splitElements = nothing;
    card.classNames = nothing;

    const { maxListElements, imagePosition, checkboxPosition, oneLine } = attributes;
    // as one expression, which follows an observable once that several of them name
    const looks = [maxListElements, imagePosition, checkboxPosition, oneLine === '' ? 'true' : oneLine];
    const expression = `[${looks.map((text) => `(${text || 'undefined'})`).join()}]`;
    card.getLooks = observe(card.$parent, expression, () => redraw(card));
  };
}

/** A host's setting that may hold an observable. */
export function currentValueOf(value: any) {
  return (value as ReadOnlyObservableValue<unknown> | undefined)?.getValue ? value.getValue() : value;
}
