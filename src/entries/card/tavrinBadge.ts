/*
 * Defines the `tavrinBadge` directive, whose cards share one set of functions, made when the first
 * card is linked. Before its children are linked, `start` fills a card's scope and registers it
 * under its element; afterwards `link` hands it to the follower, which draws it, and arranges the
 * clean-up. `link` relies on what `start` has put on the scope. Shared DOM listeners find their
 * card through the `byElement` map, while scope events bring it as `currentScope`. The title
 * editor and the hover buttons are made only when they are needed.
 */
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { isAttributeTruthy, isSwitchedOn } from '../../binding/utils/attributes';
import { type Injector, inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import { secondPart } from '../../framework/secondPart';
import type { ListEntry } from '../../shared/records';
import { makeCardContent } from './cardContent';
import { type CardScope, makeCardScopes } from './cardScope';
import { makeCardClicks } from './clicks';
import { stopFittingValues } from './fitValues';
import { makeCardFollower } from './followCards';
import { makeCardImages } from './image';
import { makeTitleEdit } from './titleEdit';

const firstPointer = ['mouseenter', 'focusin'];

/** Creates the functions that all cards share, with the first card. */
function makeCards($injector: Injector) {
  const events = $injector.get('TavrinBadgeEvents');
  const CardLists = $injector.get('CardLists');
  const isOnMobile = $injector.get('tavrinIsOnMobile');
  const { redraw, redrawFrame, end: endDrawing } = makeCardContent($injector);
  const images = makeCardImages({ $injector, redraw });
  const follower = makeCardFollower($injector, { redraw, redrawFrame, loadImage: images.load });
  const clickCard = makeCardClicks($injector, images.onClick);
  const setUp = makeCardScopes($injector);
  const byElement = new WeakMap<Element, CardScope>();
  // If `secondPart` has no promise to offer, a resolved one takes its place, so callers can chain
  // in either case.
  const whenComplete = () => secondPart($injector) ?? $injector.get('$q').resolve();
  /** Read once, since there are many cards and hardly ever a draft. */
  const entriesWithDrafts = new Set(
    $injector
      .get('TextDrafts')
      .getKeys()
      .map((key) => typeof key === 'object' && key.uuid),
  );
  let linkButtons: angular.ITemplateLinkingFunction | undefined;

  // Assigned to each card as a method, so it must be called on the card for `this` to be right.
  // The first call creates the editor and its observable; later calls return the same editor.
  function getTitleEdit(this: CardScope) {
    if (!this.titleEdit) {
      this.badgeIsInEditMode$ = ObservableValue(false);
      this.badgeIsInEditMode$.onChange(() => redrawFrame(this));
      this.$on(events.detached, endEdit);
      this.titleEdit = makeTitleEdit({ $injector, scope: this, badgeIsInEditMode$: this.badgeIsInEditMode$ });
    }
    return this.titleEdit;
  }

  /** Created on the first hover, since most cards are never hovered. */
  function showButtons(card: CardScope) {
    // Must come before the destructuring below, because this call creates `badgeIsInEditMode$`.
    const titleEdit = card.getTitleEdit();
    const { list$, listElements$, listEntry$, taskData$, badgeIsInEditMode$, mayEdit$, transclude } = card;
    expose(card, {
      badgeIsInEditMode$,
      listEntry$,
      taskData$,
      mayEdit$,
      taskCheckboxPosition$: ObservableValue('none'),
      isTitleEditable$: computed(card, [list$, listElements$, listEntry$, mayEdit$], titleEdit.isAllowed),
      hasButtonsRight: transclude.isSlotFilled('additionalHoverButtonsRight'),
    });
    linkButtons ??= $injector.get('$compile')($injector.get('$templateCache').get<string>('/templates/tavrinUi/tavrin-ui-badge-buttons')!);
    // Given an attach function, AngularJS links a clone, so the template is compiled once and used
    // for all cards. The transclude function gives the buttons access to the slots that the host
    // has filled.
    linkButtons(card, (clone) => void card.element.append(clone!), { parentBoundTranscludeFn: transclude });
    redrawFrame(card);
  }

  // One native listener is shared by all cards, because jQuery keeps a record for each listener of each element. For the same
  // reason the link in the template has an `href` from the start: AngularJS adds a listener to links without one.
  const onClick = (event: Event) => {
    // After a card has ended, its element is no longer in the map, and a click then only has its
    // default action suppressed.
    const card = byElement.get(event.currentTarget as Element);
    if (card) inDigest(card, () => void clickCard(card, event as MouseEvent));
    else event.preventDefault();
  };
  const onContextMenu = (event: Event) => {
    const card = byElement.get(event.currentTarget as Element);
    if (!card) return;
    event.preventDefault();
    inDigest(card, card.getTitleEdit().startInlineEdit);
  };
  // These handlers are delegated from the document, so they are registered once and need no
  // clean-up per card. An element without a card is ignored.
  jQuery(document)
    .on('tavrin-assign-user', '.tavrin-badge', ({ currentTarget }, user) => {
      const card = byElement.get(currentTarget);
      card?.$applyAsync(() => void card.getTitleEdit().assignUser(user));
    })
    .on(events.goIntoTitleEditMode, '.tavrin-badge', ({ currentTarget }) =>
      byElement.get(currentTarget)?.getTitleEdit().startWithoutMenu(),
    );
  const onFirstPointer = ({ currentTarget }: Event) => {
    // Both listeners go with the first event. Otherwise a hover followed by a focus would append
    // the buttons twice.
    for (const type of firstPointer) currentTarget!.removeEventListener(type, onFirstPointer);
    const card = byElement.get(currentTarget as Element);
    card?.$evalAsync(() => showButtons(card));
  };
  // `currentScope` is the scope on which the listener was registered, here the card, so one
  // function can serve all cards.
  const startTitleEdit = ({ currentScope }: angular.IAngularEvent) => (currentScope as CardScope).getTitleEdit().startWithoutMenu();
  const setEditStatus = ({ currentScope }: angular.IAngularEvent, isEdited: unknown) =>
    (currentScope as CardScope).getTitleEdit().setEditState(isEdited);
  // Reads `titleEdit` directly, because `getTitleEdit` would create an editor just to close it.
  const endEdit = ({ currentScope }: angular.IAngularEvent) => (currentScope as CardScope).titleEdit?.setEditState(false);
  const showOther = ({ currentScope }: angular.IAngularEvent, entry?: ListEntry) => {
    if (entry) (currentScope as CardScope).listEntry$.setValue(entry);
    else console.warn('tavrin-badge-rerender requires a listEntry to be passed.');
  };

  return {
    start(card: CardScope, element: JQLite, attributes: angular.IAttributes, transclude: angular.ITranscludeFunction) {
      setUp(card, attributes, redraw);
      card.element = element;
      // The shared DOM listeners depend on this entry, since they receive only the element.
      byElement.set(element[0], card);
      element[0].addEventListener('click', onClick);
      if (!isOnMobile) element[0].addEventListener('contextmenu', onContextMenu);
      card.transclude = transclude;
      card.getTitleEdit = getTitleEdit;
    },

    link(card: CardScope) {
      const { attributes, element, transclude } = card;
      // hosts may interpolate this attribute, so its value is only available now
      card.openAsModal = isAttributeTruthy(attributes, 'openAsModal');
      // An optional slot is transcluded only if the host has filled it, so other cards get no
      // empty wrapper.
      if (transclude.isSlotFilled('prepend')) {
        const attach = (content?: JQLite) => {
          jQuery('<span class="tavrin-badge-prepend"></span>').append(content!).appendTo(element);
        };
        transclude(attach, undefined, 'prepend');
      }
      if (!isOnMobile) for (const type of firstPointer) element[0].addEventListener(type, onFirstPointer);
      card.$on(events.rerender, showOther);
      card.$on(events.goIntoTitleEditMode, startTitleEdit);
      card.$on(events.setEditStatus, setEditStatus);
      follower.add(card);
      onScopeEnd(card, () => {
        // code that still refers to the element must not keep the card and its list in memory
        byElement.delete(element[0]);
        // Also cancels the card's timer for pending changes and, if this was the last card, ends
        // the shared subscriptions.
        follower.remove(card);
        endDrawing(card);
        stopFittingValues(element.children('.tavrin-badge-content')[0]);
        CardLists.release(card);
      });
      // Resuming waits for the second part of the program, and only cards whose entry had a draft
      // when the first card was made do so.
      if (entriesWithDrafts.has(card.listEntry$.getValue()?.uuid)) void whenComplete().then(() => card.getTitleEdit().resumeDraft());
      // Starts the edit after the current linking has finished. The timer runs outside AngularJS,
      // so it needs a digest of its own.
      if (isSwitchedOn(attributes.startInEditMode)) setTimeout(() => inDigest(card, () => card.getTitleEdit().startWithoutMenu()));
    },
  };
}

/** The entry card. See `contracts/card.ts` for its attributes and events. */
module('tavrin.ui').directive(
  'tavrinBadge',
  inject(['$injector'], ($injector) => {
    // Filled by the first card, so registering the directive does not yet request the services
    // that cards use.
    let made: ReturnType<typeof makeCards> | undefined;
    const getCards = () => {
      made ??= makeCards($injector);
      return made;
    };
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
      // no controller: AngularJS would store it in a data record of the element
      link: {
        // AngularJS runs this before it links the child elements, so their bindings already find
        // the scope filled.
        pre: (scope, element, attributes, _controller, transclude) =>
          getCards().start(scope as CardScope, element, attributes, transclude!),
        post: (scope: angular.IScope) => getCards().link(scope as CardScope),
      },
    };
  }),
);
