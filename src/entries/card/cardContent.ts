/*
 * Draws cards by changing their existing DOM, and gathers requests so that a card is drawn at most
 * once per scheduled pass. A request marks the card in a shared map, and the first mark schedules
 * the drawing with `$evalAsync`. The drawing chooses the fields if the content is old, then
 * updates the frame, which depends on that choice, and then the title, image, progress and values.
 * A content drawing also starts a timer that announces the card's new size to parent scopes.
 * Results such as the chosen fields, classes and checkbox are kept on the card's scope, and `end`
 * must be called for a card that goes away, so that the maps let go of it.
 */
import type { Injector } from '../../framework/injectables';
import type { ListElement } from '../../shared/records';
import { isSafeLink } from '../../shared/urls';
import { type CardScope, currentValueOf } from './cardScope';
import { now$ } from './clock';
import { fitValues } from './fitValues';

/** In milliseconds. */
const renderedDelay = 100;

/** Draws the content of cards. Created once for all cards. */
export function makeCardContent($injector: Injector) {
  const CollectionService = $injector.get('CollectionService');
  const ListFilterService = $injector.get('ListFilterService');
  const TavrinBadgeDisplay = $injector.get('TavrinBadgeDisplay');
  const TavrinColorfulEntriesService = $injector.get('TavrinColorfulEntriesService');
  const TavrinStore = $injector.get('TavrinStore');
  const { rendered } = $injector.get('TavrinBadgeEvents');
  // Read once at creation and passed along with each drawing.
  const iconClassForUserTag = $injector.get('TavrinUserTagsService').getIconForAssignedTag();
  const $parse = $injector.get('$parse');
  const appConfig = $injector.get('appConfig');
  const drawCardValues = $injector.get('drawCardValues');
  const highlightMultiple = $injector.get('highlightMultipleFilter');
  const utils = $injector.get('utils');
  // Compiled once and cloned for each card that needs it, which is cheaper than compiling per
  // card. The names in the template resolve on the scope given at link time, a child of the card's
  // scope.
  const linkCheckbox = $injector.get('$compile')(
    `<span class="tavrin-badge-checkbox"><tavrin-ui-task-checkbox list-entry="listEntry$" list="list$" task-data="taskData$"
      may-edit="mayEdit$"></tavrin-ui-task-checkbox></span>`,
  );

  /** Returns the fields whose values fit on the card. Empty fields are not replaced by the next ones. */
  function chooseElements(card: CardScope): ListElement[] {
    const listElements = card.listElements$.getValue();
    if (!listElements) return [];
    const [list, listEntry] = [card.list$.getValue(), card.listEntry$.getValue()];
    const categories = TavrinStore.getEcMap();
    // The two filters differ in strictness: the configured one drops a field only by returning
    // exactly false, so undefined keeps it, while the host's expression drops it with any falsy
    // result.
    const isInEdition = appConfig.get('tavrinUiBadge.splitElementsFilter');
    const { splitElementsFilter, showOnlyTime } = card.attributes;
    const isForHost = splitElementsFilter && $parse(splitElementsFilter);
    const candidates = listElements.filter(
      (listElement) =>
        !listElement.isPrimary &&
        !categories[listElement.elementcategory]?.isStatic &&
        isInEdition?.({ list, listElement, listEntry }) !== false &&
        (!isForHost || isForHost(card.$parent, { args: { listElement, listEntry } })),
    );
    // The title takes one of the places. With '5' and 8 fields, `count` is 5 and at most 4
    // candidates remain. A value such as 'MAX' parses to NaN and means all fields. With '0',
    // `count - 1` is -1, which `slice` would read as "all but the last", hence the lower bound of
    // 0.
    const maximum = Number.parseInt(card.getLooks()[0] as string, 10);
    const count = Number.isNaN(maximum) ? listElements.length : Math.min(maximum, listElements.length);
    // Emptiness is checked after the cut, so fewer fields than the maximum may come back. An
    // attribute written without a value arrives as '' and counts as 'true' here.
    return CollectionService.getNonEmptyElements(candidates.slice(0, Math.max(0, count - 1)), listEntry, {
      requireTimeForDate: ['', 'true'].includes(showOnlyTime),
      checkReferencesForSubentries: Boolean(card.taskData$.getValue()),
    });
  }

  function getCustomElements({ list$, listEntry$, attributes, $parent }: CardScope): ListElement[] {
    const [list, listEntry] = [list$.getValue(), listEntry$.getValue()];
    // The host's expression is evaluated on the parent scope, and its fields follow the configured
    // ones. A host that returns null or undefined adds nothing.
    const ofHost = attributes.customSplitElements && $parse(attributes.customSplitElements)($parent, { list, listEntry });
    return [...appConfig.get('tavrinUiBadge.getCustomSplitElements')({ list, listEntry }), ...(ofHost ?? [])];
  }

  /** The host may decide it for each date. */
  function isTimeEnough({ attributes, listElements$, listEntry$, $parent }: CardScope) {
    const { showOnlyTime } = attributes;
    // A missing attribute gives false for all dates, and one without a value gives true. Other
    // text is parsed once as an expression and then evaluated per field.
    if (!showOnlyTime) return () => showOnlyTime === '';
    const ofHost = $parse(showOnlyTime);
    const [listElements, listEntry] = [listElements$.getValue(), listEntry$.getValue()];
    return (listElement: ListElement) => Boolean(ofHost($parent, { args: { listElement, listElements, listEntry } }));
  }

  function getImagePosition(card: CardScope) {
    // The looks are a tuple: maximum number of fields, image position, checkbox position, and
    // whether the card has a single line. A one-line card has no room above its text, so 'top'
    // becomes 'right'.
    const [, position, , isOneLine] = card.getLooks();
    return position === 'top' && isOneLine ? 'right' : (position ?? 'none');
  }

  function drawTitle(card: CardScope, element: JQLite) {
    const named = { list: card.list$.getValue(), listEntry: card.listEntry$.getValue(), listElements: card.listElements$.getValue() };
    const title = TavrinBadgeDisplay.getPrimaryDisplayString(named);
    const primaryElement = named.listElements?.find(({ isPrimary }) => isPrimary);
    const terms: string[] = (primaryElement && ListFilterService.highlightedFilterStrings$.getValue()?.[primaryElement.id]) ?? [];
    const [heading] = element;
    // A heading that holds a single text node can be updated in place. After a highlighted drawing
    // it may hold elements instead, and then the whole content is replaced.
    const { firstChild, childNodes } = heading;
    if (terms.length > 0) element.html(highlightMultiple(title, terms));
    // changing a text node's data is much cheaper than replacing the node
    else if (firstChild instanceof Text && childNodes.length === 1) firstChild.data = title;
    else element.text(title);
    const className = `tavrin-badge-heading ${TavrinBadgeDisplay.getClassNamesForPrimaryDisplayString(named)}`;
    // The assignment replaces all classes of the heading, so classes added to it elsewhere are
    // lost when the name changes.
    if (heading.className !== className) heading.className = className;
  }

  /** Draws the parts that few cards have: checklist progress and an image. */
  function drawExtras(card: CardScope, progress: { checked: number; total: number }) {
    const [root] = card.element;
    const place = (className: string, isShown: boolean, styles: object) => {
      // Looks at direct children only, so an element with the same class deeper inside the card is
      // left alone.
      let element = root.querySelector<HTMLElement>(`:scope > .${className}`);
      if (!isShown) {
        element?.remove();
        return undefined;
      }
      if (!element) {
        element = document.createElement('span');
        element.className = className;
        // The newest element goes to the front, so progress precedes the image if both are created
        // in one drawing.
        root.prepend(element);
      }
      // The old background is cleared first because the styles for an image that isn't loaded have
      // no `backgroundImage` key. Without this, the former picture would stay visible.
      Object.assign(element.style, { backgroundImage: '' }, styles);
      return element;
    };
    const { state: badgeImageState, source: badgeImageSrc = null, printed } = card.image;
    const hasImage = badgeImageState !== 'none' && getImagePosition(card) !== 'none';
    const frame = place('tavrin-badge-image', hasImage, TavrinBadgeDisplay.getBadgeImageStyles({ badgeImageSrc, badgeImageState }));
    // Also empties the frame when nothing is printed, so content of an earlier drawing doesn't
    // remain.
    frame?.replaceChildren(...(printed ? [printed] : []));
    place('tavrin-badge-checklists-progress', progress.total > 0, TavrinBadgeDisplay.getStylesForChecklistsProgress(progress));
  }

  function drawCheckbox(card: CardScope, isShown: boolean) {
    if (!isShown) {
      // The checkbox has its own child scope so that it can end before the card does. Removing
      // only the element would leave its watchers running until the card's scope is destroyed.
      card.checkbox?.scope.$destroy();
      card.checkbox?.element.remove();
      card.checkbox = undefined;
    } else if (!card.checkbox) {
      const scope = card.$new();
      // The callback runs before the clone is linked, so the attribute and the place in the
      // document are set by then. The mode is applied only on creation, not on later drawings.
      const element = linkCheckbox(scope, (clone) => {
        clone!.children().attr('checkbox-mode', card.attributes.checkboxMode ?? 'hidden');
        // screen readers read the card in this order, so the title comes first
        card.element.children('.tavrin-badge-content').after(clone!);
      });
      card.checkbox = { element, scope };
    }
  }

  /** Updates the card's root element: its link, its classes, and the checkbox beside its content. */
  function drawFrame(card: CardScope) {
    const [root] = card.element;
    const [, , position, isOneLine] = card.getLooks();
    const [list, listEntry, taskData] = [card.list$.getValue(), card.listEntry$.getValue(), card.taskData$.getValue()];
    const listElements = card.listElements$.getValue();
    const isVirtualOccurrence = utils.isVirtualOccurrence(listEntry);
    // Selection mode overrides the looks: a card with 'fixed' gets 'none' while entries are being
    // selected. Without a configured position, 'fixed' applies.
    const taskCheckboxPosition = card.selectionModeIsActive$.getValue() ? 'none' : (position ?? 'fixed');
    card.taskCheckboxPosition$?.setValue(taskCheckboxPosition);

    const attributes = TavrinBadgeDisplay.getAttributesForBadgeElement({
      list,
      listEntry,
      parentElement: currentValueOf($parse(card.attributes.parentElement)(card.$parent)),
      badgeIsInEditMode: card.badgeIsInEditMode$?.getValue() ?? false,
    });
    // Values are compared as strings because `getAttribute` returns strings; a numeric list id
    // would otherwise be written again on each drawing. A rejected link is removed so that the one
    // from an earlier drawing doesn't stay.
    for (const [name, value] of Object.entries(attributes)) {
      if (name === 'href' && !isSafeLink(value)) root.removeAttribute(name);
      else if (root.getAttribute(name) !== String(value)) root.setAttribute(name, String(value));
    }

    const classNames = TavrinBadgeDisplay.getClassNamesForBadgeElement({
      listEntryIsSelected: card.isSelected,
      taskCheckboxPosition,
      listEntry,
      taskData,
      colorfulEntriesCategoryId: listElements && TavrinColorfulEntriesService.getColorfulCategoryId({ list, listElements, listEntry }),
      queuedActions: card.queuedActions,
      imagePosition: getImagePosition(card),
      badgeImageState: card.image.state,
      isVirtualOccurrence,
      oneLine: Boolean(isOneLine),
      splitElements: card.splitElements,
      mayEdit: card.mayEdit$.getValue(),
    });
    // keep the classes that the host and other code have set
    const former = card.classNames;
    // Only the difference to the last drawing is applied. If the card had set a and b and now
    // needs b and c, a is removed, c is added and b is untouched.
    root.classList.remove(...former.filter((name) => !classNames.includes(name)));
    root.classList.add(...classNames.filter((name) => !former.includes(name)));
    // store a copy: browsers reserve spare capacity for arrays that have grown
    card.classNames = [...classNames];
    drawCheckbox(card, Boolean(taskData) && taskCheckboxPosition === 'fixed' && !isVirtualOccurrence);
  }

  function drawContent(card: CardScope) {
    const { element, reminders } = card;
    const [listEntry, looks] = [card.listEntry$.getValue(), card.getLooks()];
    // Items of all checklists are counted together: lists of 3 and 2 items with 4 checked give 4
    // of 5.
    const items = (listEntry.checklists ?? []).flatMap((checklist) => checklist.items ?? []);
    const checklistsProgress = { checked: items.filter(({ checked }) => checked).length, total: items.length };
    const content = element.children('.tavrin-badge-content');
    drawTitle(card, content.children('.tavrin-badge-heading').first());
    drawExtras(card, checklistsProgress);
    // Reminders without a field are also passed separately. Up to 15 references are allowed if the
    // maximum is 'MAX' or unset, otherwise 3, for instance with '5'.
    card.followTime = drawCardValues(content.children('.tavrin-badge-elements-without-heading')[0], {
      listEntry,
      listElements: card.listElements$.getValue() ?? [],
      splitElements: card.splitElements,
      customSplitElements: getCustomElements(card),
      taskData: card.taskData$.getValue(),
      queuedActions: card.queuedActions,
      reminders,
      absoluteReminders: reminders.filter(({ elementId }) => elementId === null),
      notificationCount: card.notificationCount,
      checklistsProgress,
      userTags: card.userTags,
      iconClassForUserTag,
      showCommentCount: card.attributes.showCommentCount !== 'false',
      showOnlyTime: isTimeEnough(card),
      maxReferences: (looks[0] ?? 'MAX') === 'MAX' ? 15 : 3,
      now: now$.getValue(),
    });
    // Has to come last, since it works on the values that were just drawn.
    fitValues(content[0]);
  }

  /** Debounces the "rendered" event, for views that place cards by their height. */
  const timers = new Map<CardScope, ReturnType<typeof setTimeout>>();
  function emitRendered(card: CardScope) {
    // The timer has fired, so its entry must go, or the map would keep the card alive.
    timers.delete(card);
    const { element } = card;
    const listEntryUuid = card.listEntry$.getValue().uuid;
    // The card may have left the document during the delay, and an entry without a uuid can't be
    // identified by listeners. In both cases there is no event.
    if (listEntryUuid && element[0].isConnected) card.$emit(rendered, { listId: card.list$.getValue().id, listEntryUuid, element });
  }

  /** Cards to draw in the next digest. The value is true if the content has changed too. */
  const waiting = new Map<CardScope, boolean>();
  function draw(card: CardScope) {
    // No mark means that the card was ended after the drawing was scheduled. The mark is deleted
    // before drawing, so a request made meanwhile schedules a new pass.
    const isContentOld = waiting.get(card);
    waiting.delete(card);
    if (isContentOld === undefined) return;
    // Must precede the frame, whose "only title" class depends on these fields. A frame-only
    // drawing reuses the last choice.
    if (isContentOld) card.splitElements = [...chooseElements(card)];
    drawFrame(card);
    if (!isContentOld) return;
    drawContent(card);
    // Restarts the delay, so several drawings in quick succession cause one event, sent after the
    // last of them.
    clearTimeout(timers.get(card));
    timers.set(card, setTimeout(emitRendered, renderedDelay, card));
  }
  function invalidate(card: CardScope, isContentOld: boolean) {
    if (card.$$destroyed) return;
    const known = waiting.get(card);
    // The flag can only rise until the card is drawn: `redraw` followed by `redrawFrame` still
    // draws the content, while two calls of `redrawFrame` draw the frame alone.
    waiting.set(card, isContentOld || known === true);
    if (known === undefined) card.$evalAsync(() => draw(card));
  }

  return {
    redraw: (card: CardScope) => invalidate(card, true),
    redrawFrame: (card: CardScope) => invalidate(card, false),
    // A drawing that is already scheduled still runs, but finds no mark and does nothing.
    end(card: CardScope) {
      waiting.delete(card);
      clearTimeout(timers.get(card));
      timers.delete(card);
    },
  };
}
