import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { userAddons } from '../../shared/constants/addons';
import type { List, ListElement, ListEntry, UserTag } from '../../shared/records';
import type { QueuedAction } from '../../shell/contracts';
import type { CardList } from './cardLists';
import { now$ } from './clock';

/** What the parts of a card share: its scope, of which they read and set the observables. */
export interface CardScope extends angular.IScope {
  list$: Observable<List>;
  listEntry$: Observable<ListEntry>;
  listEntryUuid$: ReadOnlyObservableValue<string>;
  listElements$: ReadOnlyObservableValue<ListElement[] | null>;
  primaryElement$: ReadOnlyObservableValue<ListElement | null>;
  splitElements$: Observable<ListElement[]>;
  customSplitElements$: ReadOnlyObservableValue<ListElement[]>;
  taskData$: CardList['taskData$'];
  parentElement$: ReadOnlyObservableValue<ListElement | null | undefined>;
  imagePosition$: ReadOnlyObservableValue<string>;
  notificationCount$: Observable<number>;
  userTags$: Observable<UserTag[]>;
  userTagsAddon$: Observable<any>;
  isVirtualOccurrence$: ReadOnlyObservableValue<boolean>;
  isPrimaryElementValueEditable$: ReadOnlyObservableValue<boolean>;
  badgeIsInEditMode$: Observable<boolean>;
  badgeImageSrc$: Observable<string | null>;
  badgeImageState$: Observable<'none' | 'loading' | 'loaded' | 'failed'>;
  noActionOnOpen: boolean;
  openAsModal: boolean;
  onOpen(locals: { args: { openAsModal: boolean; listEntry: ListEntry } }): void;
  badgeController: Record<string, any>;
  badgeInlineEditController: Record<string, any>;
  filesController: Record<string, any>;
  [more: string]: any;
}

/** Made once for all cards: there may be hundreds on a screen. */
export function makeCardScopes($injector: Injector) {
  const $parse = $injector.get('$parse');
  const CollectionServiceSelectedEntries = $injector.get('CollectionServiceSelectedEntries');
  const ListFilterService = $injector.get('ListFilterService');
  const NotificationService = $injector.get('NotificationService');
  const ObservableValue = $injector.get('ObservableValue');
  const ReminderService = $injector.get('ReminderService');
  const TavrinAddonService = $injector.get('TavrinAddonService');
  const TavrinColorfulEntriesService = $injector.get('TavrinColorfulEntriesService');
  const TavrinUserTagsService = $injector.get('TavrinUserTagsService');
  const appConfig = $injector.get('appConfig');
  const followListOfCard = $injector.get('followListOfCard');
  const tavgularBindings = $injector.get('tavgularBindings');
  const utils = $injector.get('utils');

  /** Reads the inputs, on the scope around the card, and makes what the template shows. */
  return function setUp(scope: CardScope, attributes: angular.IAttributes) {
    const { $parent } = scope;
    const evaluate = (name: string) => $parse(attributes[name])($parent);
    const currentOf = (name: string) => {
      const value = evaluate(name);
      return ObservableValue.isObservable(value) ? value.getValue() : value;
    };
    const bound = tavgularBindings($parent, attributes, {
      maxListElements$: '?$',
      imagePosition$: '?$',
      checkboxPosition$: '?$',
      oneLine$: '?!$',
      parentList$: '<',
      parentElement$: '<',
      parentListEntry$: '<',
    });

    const listEntry: ListEntry = currentOf('listEntry');
    const cardList = followListOfCard(currentOf('list'));
    onScopeEnd(scope, cardList.release);
    const { list$, listElements$, taskData$, selectionModeIsActive$, mayEdit$ } = cardList;
    const listEntry$ = ObservableValue(listEntry);
    const listEntryUuid$ = computed(scope, [listEntry$], ({ uuid }) => uuid);

    const follow = (...ends: (() => void)[]) => {
      for (const end of ends) onScopeEnd(scope, end);
    };
    /** Looked up for this entry, and again when the service tells of a change. */
    function lookUp<Value>(read: (entry: ListEntry) => Value, ...changes: ((callback: () => void) => () => void)[]) {
      const value$ = ObservableValue(read(listEntry$.getValue()));
      const update = () => {
        const value = read(listEntry$.getValue());
        // one empty list for another is no change
        if (Array.isArray(value) && value.length === 0 && (value$.getValue() as any)?.length === 0) return;
        value$.setValue(value);
      };
      follow(listEntryUuid$.onChange(update), ...changes.map((onChange) => onChange(update)));
      return value$;
    }

    const primaryElement$ = computed(scope, [listElements$], (elements) => elements?.find(({ isPrimary }) => isPrimary) ?? null);
    const splitElementsFilter = attributes.splitElementsFilter ? $parse(attributes.splitElementsFilter) : null;
    const customSplitElements = attributes.customSplitElements ? $parse(attributes.customSplitElements) : null;
    const onOpen = $parse(attributes.onOpen);
    const noActionOnOpen = attributes.noActionOnOpen === undefined ? false : attributes.noActionOnOpen || true;

    expose(scope, {
      ...bound,
      cardList,
      list$,
      listEntry$,
      listEntryUuid$,
      listElements$,
      taskData$,
      primaryElement$,
      splitElementsFilter: splitElementsFilter && ((locals: object) => splitElementsFilter($parent, locals)),
      onOpen: (locals: object) => onOpen($parent, locals),
      noActionOnOpen: noActionOnOpen === true || [true, 'true', ''].includes($parse(noActionOnOpen)($parent)),
      showOnlyTime: ['', 'true'].includes(attributes.showOnlyTime),
      isOnMobile: $injector.get('tavrinIsOnMobile'),
      iconClassForAssignedUserTag: TavrinUserTagsService.getIconForAssignedTag(),
      iconClassForUnassignedUserTag: TavrinUserTagsService.getIconForUnassignedTag(),
      now$,

      customSplitElements$: computed(scope, [list$, listEntry$], (list, entry) => [
        ...appConfig.get('tavrinUiBadge.getCustomSplitElements')({ list, listEntry: entry }),
        ...(customSplitElements?.($parent, { list, listEntry: entry }) ?? []),
      ]),
      maxListElements$: computed(scope, [bound.maxListElements$, listElements$], (maximum, elements) => {
        const total = elements?.length ?? 0;
        const number = Number.parseInt(maximum, 10);
        return Number.isNaN(number) ? total : Math.min(number, total);
      }),
      maxReferencesToRender$: computed(scope, [bound.maxListElements$], (maximum) => ((maximum ?? 'MAX') === 'MAX' ? 15 : 3)),
      oneLine$: computed(scope, [bound.oneLine$], Boolean),
      imagePosition$: computed(scope, [bound.imagePosition$, bound.oneLine$], (position, isOneLine) =>
        position === 'top' && isOneLine ? 'right' : (position ?? 'none'),
      ),
      taskCheckboxMode$: ObservableValue(attributes.checkboxMode ?? 'hidden'),
      taskCheckboxPosition$: computed(scope, [selectionModeIsActive$, bound.checkboxPosition$], (isActive, position) =>
        isActive ? 'none' : (position ?? 'fixed'),
      ),
      showCommentCount$: ObservableValue(attributes.showCommentCount !== 'false'),

      combinedChecklistsProgress$: computed(scope, [listEntry$], ({ checklists }) => {
        const items = (checklists ?? []).flatMap((checklist) => checklist.items ?? []);
        return { checked: items.filter(({ checked }) => checked).length, total: items.length };
      }),
      highlightedFilterStringsForPrimaryElement$: computed(
        scope,
        [ListFilterService.highlightedFilterStrings$, primaryElement$],
        (strings, element) => (element && strings?.[element.id]) ?? [],
      ),
      isPrimaryElementValueEditable$: computed(scope, [primaryElement$, list$, listEntry$, mayEdit$], (listElement, list, entry, mayEdit) =>
        Boolean(
          mayEdit && listElement && appConfig.getInContext('tavrinUiBadge.isEntryValueEditable', { list, listElement, listEntry: entry }),
        ),
      ),
      isVirtualOccurrence$: computed(scope, [listEntry$], (entry) => utils.isVirtualOccurrence(entry)),
      // spelled so by whoever asks
      isOcurrence$: computed(scope, [listEntry$], ({ occurrence }) => Boolean(occurrence)),

      notificationCount$: lookUp(
        ({ id, listId }) =>
          id ? NotificationService.getNewNotificationsCount({ isMuted: false, listId: listId ?? list$.getValue().id, listEntryId: id }) : 0,
        NotificationService.onChange,
      ),
      userTags$: lookUp(
        (entry) => TavrinUserTagsService.getTagsForListEntry(entry),
        TavrinUserTagsService.onTagsChanged,
        TavrinUserTagsService.onTagAssignmentsChanged,
      ),
      userTagsAddon$: ObservableValue(TavrinAddonService.getUserAddon(userAddons.USER_TAGS.id)),
      reminders$: lookUp(
        ({ id }) => (id ? ReminderService.getReminders({ entryIds: [id], listId: list$.getValue().id }) : []),
        ReminderService.onChange,
      ),
      listEntryIsSelected$: lookUp(
        ({ uuid, deprecated_at }) =>
          Boolean(uuid) &&
          CollectionServiceSelectedEntries.isListEntrySelected({
            listId: list$.getValue().id,
            listEntryUuid: uuid,
            isDeprecated: Boolean(deprecated_at),
          }),
        CollectionServiceSelectedEntries.onChange,
      ),
      colorfulEntriesCategoryId$: computed(scope, [list$, listElements$, listEntry$], (list, elements, entry) =>
        elements ? TavrinColorfulEntriesService.getColorfulCategoryId({ list, listElements: elements, listEntry: entry }) : null,
      ),

      splitElements$: ObservableValue<ListElement[]>([]),
      queuedActions$: ObservableValue<QueuedAction[]>([]),
      badgeImageSrc$: ObservableValue<string | null>(null),
      badgeImageState$: ObservableValue('none'),
      badgeIsInEditMode$: ObservableValue(false),
      hoverButtonsAreThere$: ObservableValue(false),
    });
    scope.absoluteReminders$ = computed(scope, [scope.reminders$ as Observable<any[]>], (reminders) =>
      reminders.filter(({ elementId }) => elementId === null),
    );
  };
}
