import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { CardScope } from './cardScope';
import { now$ } from './clock';
import { fitValues, stopFittingValues } from './fitValues';

/** Draws a card's title, values and picture. Made once for all cards. */
export function makeCardContent($injector: Injector) {
  const TavrinBadgeDisplay = $injector.get('TavrinBadgeDisplay');
  const { isMarkdownReady$ } = $injector.get('TextfieldControlService');
  const drawCardValues = $injector.get('drawCardValues');
  const highlightMultiple = $injector.get('highlightMultipleFilter');

  function drawTitle(scope: CardScope, element: JQLite) {
    const named = {
      list: scope.list$.getValue(),
      listEntry: scope.listEntry$.getValue(),
      listElements: scope.listElements$.getValue(),
    };
    const title = TavrinBadgeDisplay.getPrimaryDisplayString(named);
    const terms: string[] = scope.highlightedFilterStringsForPrimaryElement$.getValue();
    const [heading] = element;
    const { firstChild, childNodes } = heading;
    if (terms.length > 0) element.html(highlightMultiple(title, terms));
    // other text costs the page much less than another node
    else if (firstChild instanceof Text && childNodes.length === 1) firstChild.data = title;
    else element.text(title);
    const className = `tavrin-badge-heading ${TavrinBadgeDisplay.getClassNamesForPrimaryDisplayString(named)}`;
    if (heading.className !== className) heading.className = className;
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
  return function drawContent(scope: CardScope, card: JQLite) {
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
  };
}
