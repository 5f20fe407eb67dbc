import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import type { Injector } from '../../framework/injectables';
import type { Moment } from '../../shared/dateTime';
import type { ListElement, ListEntry, Reminder, UserTag } from '../../shared/records';
import type { QueuedAction } from '../../shell/contracts';
import type { CardList } from './cardLists';
import type { TitleEdit } from './titleEdit';

/** The host's settings that can change. */
type Looks = [
  maxListElements: number | string | undefined,
  imagePosition: string | undefined,
  checkboxPosition: string | undefined,
  isOneLine: unknown,
];

/**
 * The scope of a card, which its parts share. There may be hundreds of cards on a screen, so the scope holds plain values, and
 * shared functions take the card as a parameter. Only what is followed gets an observable.
 */
export interface CardScope extends angular.IScope, CardList {
  element: JQLite;
  /** The attributes as written by the host; see `contracts/card.ts`. */
  attributes: angular.IAttributes;
  transclude: angular.ITranscludeFunction;
  getLooks(): Looks;
  listEntry$: Observable<ListEntry>;
  openAsModal: boolean;

  notificationCount: number;
  userTags: UserTag[];
  reminders: Reminder[];
  isSelected: boolean;
  queuedActions: QueuedAction[];
  image: { state: 'none' | 'loading' | 'loaded' | 'failed'; wanted?: string; source?: string; printed?: HTMLImageElement };

  /** The values drawn last. */
  splitElements: ListElement[];
  classNames: readonly string[];
  followTime?: (now: Moment) => void;
  checkbox?: { element: JQLite; scope: angular.IScope };

  /** Created on the first hover. */
  taskCheckboxPosition$?: Observable<string>;
  /** Created on the first hover or edit. */
  titleEdit?: TitleEdit;
  badgeIsInEditMode$?: Observable<boolean>;
  getTitleEdit(): TitleEdit;
}

const nothing: never[] = [];

/** Creates the function that sets up card scopes. Created once for all cards. */
export function makeCardScopes($injector: Injector) {
  const $parse = $injector.get('$parse');
  const CardLists = $injector.get('CardLists');
  const observe = $injector.get('tavgularObserveExpression');

  /** Reads the card's attributes, evaluated on the scope around the card. */
  return function setUp(card: CardScope, attributes: angular.IAttributes, redraw: (card: CardScope) => void) {
    const currentOf = (name: string) => {
      const value = $parse(attributes[name])(card.$parent);
      return ObservableValue.isObservable(value) ? (value as ReadOnlyObservableValue<unknown>).getValue() : value;
    };
    const { list$, listElements$, taskData$, selectionModeIsActive$, mayEdit$ } = CardLists.follow(currentOf('list'));
    // assign them one by one: after `Object.assign` browsers store the object in a form that needs much more memory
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
    // combine them into one expression, so that an observable used by several of them is followed once
    const looks = [maxListElements, imagePosition, checkboxPosition, oneLine === '' ? 'true' : oneLine];
    const expression = `[${looks.map((text) => `(${text || 'undefined'})`).join()}]`;
    card.getLooks = observe(card.$parent, expression, () => redraw(card)) as CardScope['getLooks'];
  };
}

/** Returns the current value of a host's setting, which may be an observable. */
export function currentValueOf<Value>(value: Value | ReadOnlyObservableValue<Value>): Value {
  return (value as ReadOnlyObservableValue<Value> | undefined)?.getValue
    ? (value as ReadOnlyObservableValue<Value>).getValue()
    : (value as Value);
}
