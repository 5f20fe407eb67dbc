import { isAttributeTruthy, isSwitchedOn } from '../../binding/attributes';
import type { ObservableValue as Observable, ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { angular } from '../../framework/angular';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { userAddons } from '../../shared/constants/addons';
import type { List, ListElement, ListEntry, UserTag } from '../../shared/records';
import type { QueuedAction } from '../../shell/contracts';
import type { CardList } from './cardLists';
import { makeCardClicks } from './clicks';
import { keepClockRunning, now$ } from './clock';
import { fitValues, stopFittingValues } from './fitValues';
import { makeCardImage } from './image';
import { followCardRoute, tellWhenRendered } from './rendered';
import { makeTitleEdit } from './titleEdit';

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

/** Milliseconds until an entry with a change on its way shows it: most changes arrive sooner. */
const patienceForQueue = 1000;

/** The entry card: see `contracts/card.ts` for what it takes and tells. */
module('tavrin.ui').directive(
  'tavrinBadge',
  inject(
    [
      '$injector',
      '$parse',
      'CollectionService',
      'CollectionServiceSelectedEntries',
      'ListFilterService',
      'NotificationService',
      'ObservableValue',
      'ReminderService',
      'TavrinAddonService',
      'TavrinBadgeDisplay',
      'TavrinBadgeEvents',
      'TavrinColorfulEntriesService',
      'TavrinStore',
      'TavrinUserTagsService',
      'TextfieldControlService',
      'appConfig',
      'drawCardValues',
      'followListOfCard',
      'highlightMultipleFilter',
      'tavgularBindings',
      'utils',
    ],
    (
      $injector,
      $parse,
      CollectionService,
      CollectionServiceSelectedEntries,
      ListFilterService,
      NotificationService,
      ObservableValue,
      ReminderService,
      TavrinAddonService,
      TavrinBadgeDisplay,
      events,
      TavrinColorfulEntriesService,
      TavrinStore,
      TavrinUserTagsService,
      { isMarkdownReady$ },
      appConfig,
      drawCardValues,
      followListOfCard,
      highlightMultiple,
      tavgularBindings,
      utils,
    ) => {
      /** The fields whose values fit on the card. An empty one is not replaced by the next. */
      function chooseElements(scope: CardScope): ListElement[] {
        const listElements = scope.listElements$.getValue();
        if (!listElements) return [];
        const [list, listEntry] = [scope.list$.getValue(), scope.listEntry$.getValue()];
        const categories = TavrinStore.getEcMap();
        const isInEdition = appConfig.get('tavrinUiBadge.splitElementsFilter');
        const candidates = listElements.filter(
          (listElement) =>
            !listElement.isPrimary &&
            !categories[listElement.elementcategory]?.isStatic &&
            isInEdition?.({ list, listElement, listEntry }) !== false &&
            (!scope.splitElementsFilter || scope.splitElementsFilter({ args: { listElement, listEntry } })),
        );
        return CollectionService.getNonEmptyElements(candidates.slice(0, Math.max(0, scope.maxListElements$.getValue() - 1)), listEntry, {
          requireTimeForDate: scope.showOnlyTime,
          checkReferencesForSubentries: Boolean(scope.taskData$.getValue()),
        });
      }

      /** Reads the inputs, on the scope around the card, and makes what the template shows. */
      function setUp(scope: CardScope, attributes: angular.IAttributes) {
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
          isPrimaryElementValueEditable$: computed(
            scope,
            [primaryElement$, list$, listEntry$, mayEdit$],
            (listElement, list, entry, mayEdit) =>
              Boolean(
                mayEdit &&
                  listElement &&
                  appConfig.getInContext('tavrinUiBadge.isEntryValueEditable', { list, listElement, listEntry: entry }),
              ),
          ),
          isVirtualOccurrence$: computed(scope, [listEntry$], (entry) => utils.isVirtualOccurrence(entry)),
          // spelled so by whoever asks
          isOcurrence$: computed(scope, [listEntry$], ({ occurrence }) => Boolean(occurrence)),

          notificationCount$: lookUp(
            ({ id, listId }) =>
              id
                ? NotificationService.getNewNotificationsCount({ isMuted: false, listId: listId ?? list$.getValue().id, listEntryId: id })
                : 0,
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
      }

      function followEntry(scope: CardScope) {
        const { cardList, listEntry$, listEntryUuid$ } = scope;
        let end = () => {};
        const follow = () => {
          end();
          // a virtual occurrence shares the UUID of the entry that it repeats, and must not turn into that entry
          if (scope.isVirtualOccurrence$.getValue()) return;
          end = cardList.onEntryChanged(listEntryUuid$.getValue(), (entry: ListEntry) => listEntry$.setValue(entry));
        };
        follow();
        onScopeEnd(scope, listEntryUuid$.onChange(follow));
        onScopeEnd(scope, () => end());

        scope.$on(events.rerender, (_event, entry?: ListEntry) => {
          if (entry) listEntry$.setValue(entry);
          else console.warn('tavrin-badge-rerender requires a listEntry to be passed.');
        });
      }

      /** A change on its way is shown when it takes long; that it has arrived is shown at once. */
      function followQueue(scope: CardScope) {
        let timer: ReturnType<typeof setTimeout> | undefined;
        const read = () => {
          if (TavrinStore.getQueue().length === 0) return [];
          const { uuid } = scope.listEntry$.getValue();
          return TavrinStore.getQueuedActionsFor({ resource: 'LIST_ENTRY', identifiers: { uuid, listId: scope.list$.getValue().id } });
        };
        const update = () => {
          if (read().length === 0) {
            if (scope.queuedActions$.getValue().length > 0) scope.queuedActions$.setValue([]);
            return;
          }
          timer ??= setTimeout(() => {
            timer = undefined;
            scope.queuedActions$.setValue(read());
          }, patienceForQueue);
        };
        update();
        onScopeEnd(scope, TavrinStore.onQueueChange(update));
        onScopeEnd(scope, scope.listEntry$.onChange(update));
        onScopeEnd(scope, () => clearTimeout(timer));
      }

      function drawTitle(scope: CardScope, element: JQLite) {
        const named = {
          list: scope.list$.getValue(),
          listEntry: scope.listEntry$.getValue(),
          listElements: scope.listElements$.getValue(),
        };
        const title = TavrinBadgeDisplay.getPrimaryDisplayString(named);
        const terms: string[] = scope.highlightedFilterStringsForPrimaryElement$.getValue();
        if (terms.length > 0) element.html(highlightMultiple(title, terms));
        else element.text(title);
        element.attr('class', `tavrin-badge-heading ${TavrinBadgeDisplay.getClassNamesForPrimaryDisplayString(named)}`);
      }

      /** What few cards have: the done share of their checklists, and a picture. */
      function drawExtras(scope: CardScope, card: HTMLElement) {
        const place = (className: string, isShown: boolean, styles: object) => {
          let element = card.querySelector<HTMLElement>(`:scope > .${className}`);
          if (!isShown) return element?.remove();
          if (!element) {
            element = document.createElement('span');
            element.className = className;
            card.prepend(element);
          }
          Object.assign(element.style, { backgroundImage: '' }, styles);
        };
        const progress = scope.combinedChecklistsProgress$.getValue();
        const [badgeImageSrc, badgeImageState] = [scope.badgeImageSrc$.getValue(), scope.badgeImageState$.getValue()];
        const hasImage = badgeImageState !== 'none' && scope.imagePosition$.getValue() !== 'none';
        place('tavrin-badge-image', hasImage, TavrinBadgeDisplay.getBadgeImageStyles({ badgeImageSrc, badgeImageState }));
        place('tavrin-badge-checklists-progress', progress.total > 0, TavrinBadgeDisplay.getStylesForChecklistsProgress(progress));
      }

      /** Draws once in a digest, whatever has changed before it. */
      function drawContent(scope: CardScope, card: JQLite) {
        const title = card.find('.tavrin-badge-heading');
        const [element] = card.find('.tavrin-badge-elements-without-heading');
        const [content] = card.find('.tavrin-badge-content');
        onScopeEnd(scope, () => stopFittingValues(content));
        let isWaiting = false;
        let followTime = (_now: any) => {};
        const draw = () => {
          isWaiting = false;
          if ((scope as any).$$destroyed) return;
          drawTitle(scope, title);
          drawExtras(scope, card[0]);
          followTime = drawCardValues(element, {
            listEntry: scope.listEntry$.getValue(),
            listElements: scope.listElements$.getValue() ?? [],
            splitElements: scope.splitElements$.getValue(),
            customSplitElements: scope.customSplitElements$.getValue(),
            taskData: scope.taskData$.getValue(),
            queuedActions: scope.queuedActions$.getValue(),
            reminders: scope.reminders$.getValue(),
            absoluteReminders: scope.absoluteReminders$.getValue(),
            notificationCount: scope.notificationCount$.getValue(),
            checklistsProgress: scope.combinedChecklistsProgress$.getValue(),
            userTags: scope.userTags$.getValue(),
            iconClassForUserTag: scope.iconClassForAssignedUserTag,
            showCommentCount: scope.showCommentCount$.getValue(),
            showOnlyTime: scope.showOnlyTime,
            maxReferences: scope.maxReferencesToRender$.getValue(),
            now: now$.getValue(),
          });
          fitValues(content);
        };
        const invalidate = () => {
          if (isWaiting) return;
          isWaiting = true;
          scope.$evalAsync(draw);
        };
        invalidate();
        const sources = [
          scope.splitElements$,
          scope.customSplitElements$,
          scope.queuedActions$,
          scope.reminders$,
          scope.notificationCount$,
          scope.userTags$,
          scope.maxReferencesToRender$,
          scope.badgeImageState$,
          scope.imagePosition$,
          scope.oneLine$,
          scope.highlightedFilterStringsForPrimaryElement$,
        ];
        for (const source of sources) onScopeEnd(scope, source.onChange(invalidate));
        // outside lists the first card with markdown has it fetched
        onScopeEnd(scope, isMarkdownReady$.onChange(invalidate));
        onScopeEnd(
          scope,
          now$.onChange((now, last) => {
            // "Today" is another day now
            if (last && !now.isSame(last, 'day')) invalidate();
            else followTime(now);
          }),
        );
      }

      return {
        restrict: 'EA',
        replace: true,
        scope: {},
        templateUrl: '/templates/tavrinUi/tavrin-ui-badge',
        transclude: {
          prepend: '?tavrinBadgePrepend',
          additionalControls: '?tavrinUiListRow',
          additionalHoverButtonsRight: '?tavrinBadgeHoverButtonsRight',
        },
        controller: inject(['$scope', '$attrs', '$transclude'], function (this: unknown, $scope, $attrs, $transclude) {
          const scope = $scope as CardScope;
          setUp(scope, $attrs);
          scope.badgeController = Object.create(TavrinBadgeDisplay);
          scope.transcludePrepend = (attach: angular.ICloneAttachFunction) =>
            ($transclude as any).isSlotFilled('prepend') && $transclude(attach, undefined as any, 'prepend');
          scope.hasButtonsRight = ($transclude as any).isSlotFilled('additionalHoverButtonsRight');
          scope.transcludeAdditionalControls = (attach: angular.ICloneAttachFunction) =>
            ($transclude as any).isSlotFilled('additionalControls') && $transclude(attach, undefined as any, 'additionalControls');

          const choose = () => scope.splitElements$.setValue(chooseElements(scope));
          choose();
          for (const source of [scope.listEntry$, scope.listElements$, scope.maxListElements$, scope.taskData$]) {
            onScopeEnd(scope, source.onChange(choose));
          }
          // before the template is linked: it names them
          Object.assign(scope.badgeController, makeCardClicks({ $injector, scope }));
          scope.filesController = makeCardImage({ $injector, scope });
          scope.badgeInlineEditController = makeTitleEdit({ $injector, scope });
        }),
        link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
          const card = scope as CardScope;
          onScopeEnd(card, keepClockRunning());
          // hosts may write it with an expression in braces, which has its value only now
          card.openAsModal = isAttributeTruthy(attributes, 'openAsModal');
          card.transcludePrepend((content: JQLite) => {
            angular.element('<span class="tavrin-badge-prepend"></span>').append(content).prependTo(element);
          });
          followEntry(card);
          followQueue(card);
          drawContent(card, element);
          tellWhenRendered({ scope: card, element, event: events.rendered });
          followCardRoute({ $injector, scope: card, element });

          if (!card.isOnMobile) {
            const show = () => scope.$evalAsync(() => card.hoverButtonsAreThere$.setValue(true));
            element.one('mouseenter focusin', show);
          }
          card.badgeInlineEditController.link(element, isSwitchedOn(attributes.startInEditMode));
        },
      };
    },
  ),
);
