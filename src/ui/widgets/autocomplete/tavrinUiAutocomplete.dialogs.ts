/*
 * Shows suggestions for the text that is being typed in an editable element. Input and selection
 * events turn into a state of text and caret position, and follow passes it to getSuggestions,
 * stores the result in suggestions$ and then opens, moves or closes the menu. The keys act on
 * selectedIndex$, and choosing a row closes the menu, runs its callback and starts follow again
 * with the text as it is then. What open registers is undone by close, so destroy calls close
 * before it removes the remaining listeners and the scope.
 */
import { uniqueId } from 'lodash-es';
import { ObservableValue } from '../../../binding/observableValue';
import { inject } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import { lazyModule } from '../../../framework/modules';
import { TavrinSharedUtils } from '../../../shared/utils';
import { escapeHtml } from '../../../shared/utils/html';
import type { AutocompleteState, AutocompleteSuggestion } from '../../contracts';
import { placeMenu } from './placement';

const identifier = 'tavrin-ui-autocomplete';

/**
 * Both title and titleHtml are optional here, because a suggestion may have either; complete
 * rejects one that has neither.
 */
const suggestionParameters = {
  key: { type: ['string', 'number'] },
  characterIndexForPositioning: { type: ['number', 'undefined'] },
  onSelect: { type: 'function' },
  title: { type: ['string', 'undefined'] },
  titleHtml: { type: ['string', 'undefined'] },
  subtitle: { type: ['string', 'undefined'] },
  subtitleHtml: { type: ['string', 'undefined'] },
  user: { type: ['object', 'undefined'] },
  iconClassNames: { type: ['string', 'undefined'] },
} as const;

/** A menu with suggestions at the text cursor. While it is open, it handles all keys that do not change the text. */
lazyModule('tavrin.dialogs').factory(
  'TavrinUiAutocomplete',
  inject(
    [
      '$compile',
      '$rootScope',
      '$sce',
      '$templateCache',
      'DimensionsService',
      'EventKeyCodes',
      'TavrinGlobalEventService',
      'tavrinIsOnMobilePhone',
      'utils',
    ],
    ($compile, $rootScope, $sce, $templateCache, DimensionsService, EventKeyCodes, TavrinGlobalEventService, isOnPhone, utils) =>
      ({ element, getSuggestions, limit = 10, getMobileOffsetBottomAnchor = () => null, onToggle, scrollTop$ = ObservableValue(0) }) => {
        // The id differs per instance, so that destroy can take its handlers off the shared
        // document without ending those of another autocomplete.
        const names = utils.getNamespaceEventsFn(uniqueId(identifier));
        const ownDocument = jQuery(document);
        // Parent of the scope that each opened menu gets. It lives until destroy, and its
        // $$destroyed flag tells select that the field has gone in the meantime.
        const factoryScope = $rootScope.$new(true);
        const render = $compile($templateCache.get<string>('/templates/tavrinUi/tavrin-ui-autocomplete')!);

        // Prefix for the ids in aria-activedescendant: the rows have to carry this id, a hyphen
        // and their index.
        const listId = uniqueId(`${identifier}-`);
        const isOpen$ = ObservableValue(false);
        const suggestions$ = ObservableValue<AutocompleteSuggestion[]>([]);
        /** Index of the highlighted row. Phones highlight none, because users do not move through the rows with keys there. */
        const selectedIndex$ = ObservableValue(-1);
        // The text and caret position that follow handled last, used to tell real changes from
        // repeated events.
        let state: AutocompleteState = { text: '', caretPosition: 0 };
        // True while measure moves the caret for a moment, so that the selectionchange handler
        // does not take this for a move by the user.
        let isMeasuring = false;
        let menu: { element: JQLite; close: () => void } | undefined;
        let style: Record<string, string | number> = {};
        let frame = 0;

        const readCaret = () => utils.getCaretPositionInContentEditableElement(element);
        const read = (): AutocompleteState => ({
          text: utils.getPlainTextValueOfContentEditableElement({ element }),
          caretPosition: readCaret(),
        });

        function complete(suggestion: AutocompleteSuggestion) {
          const { title, titleHtml, subtitle, ...rest } = TavrinSharedUtils.validateParameters(suggestion, suggestionParameters);
          if (!title && !titleHtml) throw new Error('Either title or titleHtml have to be set');
          // both may contain text that other users have entered
          const clean = (html: string) => $sce.trustAsHtml(utils.sanitizeHTML(html));
          return {
            ...rest,
            titleHtml: clean(titleHtml ?? escapeHtml(title)),
            subtitle: subtitle && clean(subtitle),
          } as AutocompleteSuggestion;
        }

        function draw(change: typeof style) {
          // Changes are merged, so a new scroll transform keeps the position that was set before.
          // Several calls before the next frame lead to one write with the combined style, and a
          // frame that runs after closing finds no menu.
          style = { ...style, ...change };
          cancelAnimationFrame(frame);
          frame = requestAnimationFrame(() => menu?.element.css(style));
        }

        /** Returns the position of the text cursor before the given character. */
        function measure(index: number | undefined) {
          const { caretPosition } = state;
          // Without a usable index, or if the caret is already there, the position can be read
          // without touching the selection.
          if (index === undefined || !Number.isFinite(index) || index === caretPosition) return utils.getCaretPositionOnScreen();
          isMeasuring = true;
          utils.setCaretPositionInContentEditableElement(element, index);
          const place = utils.getCaretPositionOnScreen();
          utils.setCaretPositionInContentEditableElement(element, caretPosition);
          // The browser reports selection changes asynchronously, after this function has
          // returned. Clearing the flag right here would let the handler react to the temporary
          // caret.
          setTimeout(() => {
            isMeasuring = false;
          });
          return place;
        }

        function place() {
          const app = DimensionsService.app$.getValue();
          if (!isOnPhone) {
            draw(placeMenu(measure(suggestions$.getValue()[0]?.characterIndexForPositioning), app));
            return;
          }
          // On phones the menu stands on top of the anchor: with an app height of 800 and an
          // anchor at 740, bottom becomes 60. Without an anchor, no position is set.
          const anchor = getMobileOffsetBottomAnchor();
          if (anchor?.[0]) draw({ bottom: app.height - anchor.offset()!.top });
        }

        /** Lets screen readers read the highlighted suggestion, while the text keeps the focus. */
        function describeSelected() {
          const index = selectedIndex$.getValue();
          // jQuery removes an attribute whose value is null, so nothing points to the list once
          // the menu is closed.
          element.attr({
            'aria-controls': menu ? listId : null,
            'aria-activedescendant': menu && index >= 0 ? `${listId}-${index}` : null,
          });
        }

        function showSelected() {
          describeSelected();
          // Index -1 finds no row, and then nothing scrolls.
          requestAnimationFrame(() =>
            menu?.element.find('.tavrin-ui-list__row')[selectedIndex$.getValue()]?.scrollIntoView({ block: 'nearest' }),
          );
        }

        async function select({ onSelect }: AutocompleteSuggestion) {
          // Closing first gives the keys back before the callback runs, which may take long.
          // Afterwards the element is read again, since the callback may have changed its text,
          // and the menu can open anew.
          close();
          try {
            await onSelect();
          } catch {
            // the code that provides the suggestion reports its own errors
          }
          if (!factoryScope.$$destroyed) follow(read());
        }

        function walk(event: JQuery.TriggeredEvent) {
          const suggestions = suggestions$.getValue();
          const index = selectedIndex$.getValue();
          const steps = { [EventKeyCodes.UpArrow]: -1, [EventKeyCodes.DownArrow]: 1 };
          const step = steps[event.keyCode!];
          if (step) {
            // Adding the length keeps the sum from being negative, so the highlight wraps around.
            // With 4 suggestions, up from 0 gives (0 - 1 + 4) % 4 = 3, and down from 3 gives 8 % 4
            // = 0. The list is not empty here, because follow closes the menu when it is.
            selectedIndex$.setValue((index + step + suggestions.length) % suggestions.length);
            showSelected();
          } else if (event.keyCode === EventKeyCodes.Enter || event.keyCode === EventKeyCodes.Tabulator) void select(suggestions[index]);
          else return;
          // Reached just for the keys handled above; other keys have returned and still edit the
          // text.
          event.preventDefault();
          factoryScope.$applyAsync();
        }

        function open() {
          const release = TavrinGlobalEventService.requestExclusiveKeyListenerAccess(identifier);
          const scope = Object.assign(factoryScope.$new(), { listId, suggestions$, selectedIndex$, select });
          const rendered = render(scope, () => {}) as JQLite;
          // keeps the text cursor in the text
          rendered.on('mousedown', (event) => event.preventDefault());
          rendered.appendTo(document.body);

          // The menu is attached to the body and does not scroll with the content, so it is
          // shifted by the difference. Opened at 100 and scrolled to 130, it moves by -30px.
          const begin = scrollTop$.getValue();
          const endScrolling = isOnPhone
            ? () => {}
            : scrollTop$.stream((scrollTop) => draw({ transform: `translateY(${begin - scrollTop}px)` }));
          if (!isOnPhone) ownDocument.on(names('keydown'), walk);

          menu = {
            element: rendered,
            close() {
              release();
              endScrolling();
              ownDocument.off(names('keydown'));
              scope.$destroy();
              rendered.remove();
            },
          };
          isOpen$.setValue(true);
          factoryScope.$applyAsync();
        }

        function close() {
          if (!menu) return;
          const { close: end } = menu;
          // Cleared before end runs, so that a nested call returns at once and describeSelected
          // removes the ARIA attributes. The style is reset too, or the next menu would start with
          // the old position and transform.
          menu = undefined;
          style = {};
          end();
          selectedIndex$.setValue(-1);
          describeSelected();
          isOpen$.setValue(false);
        }

        /** Requests new suggestions when the text or the caret position has changed. */
        function follow(next: AutocompleteState) {
          // An unchanged state is skipped only while the menu is open. When it is closed, the same
          // text may ask again, which select needs after a callback that changed nothing.
          if (next.text === state.text && next.caretPosition === state.caretPosition && isOpen$.getValue()) return;
          state = next;
          const suggestions = getSuggestions(state).slice(0, limit).map(complete);
          // Has to be read before suggestions$ is overwritten, as it decides below whether the
          // menu moves. If the first suggestion stays tied to character 5 while the caret goes
          // from 6 to 7, the menu stays in place.
          const lastIndex = suggestions$.getValue()[0]?.characterIndexForPositioning;
          suggestions$.setValue(suggestions);
          if (suggestions.length === 0) {
            close();
            return;
          }
          selectedIndex$.setValue(isOnPhone ? -1 : 0);
          const wasOpen = isOpen$.getValue();
          if (!wasOpen) open();
          // on phones it stands above the text, which may have got another line
          if (!wasOpen || isOnPhone || suggestions[0].characterIndexForPositioning !== lastIndex) place();
          showSelected();
          factoryScope.$applyAsync();
        }

        element.on(names('input'), () => follow(read()));
        element.on(names('keydown'), (event) => {
          if (event.keyCode === EventKeyCodes.ESC) close();
        });
        // the menu must close when the field loses the focus, or it could not release the keys
        element.on(names('focusout'), () => document.activeElement !== element[0] && close());
        // This event exists on the document alone, so the handler first checks that the selection
        // is inside the element. It keeps the known text, because changes of the text arrive
        // through the input event.
        ownDocument.on(names('selectionchange'), () => {
          const isHere = element[0].contains(document.getSelection()?.anchorNode ?? null);
          if (isHere && !isMeasuring && readCaret() !== state.caretPosition) follow({ ...state, caretPosition: readCaret() });
        });
        const endToggling = isOpen$.onChange((isOpen, wasOpen) => onToggle?.(isOpen, wasOpen));

        return {
          isOpen$: isOpen$.readOnly(),
          destroy() {
            // Comes before endToggling, so that isOpen$ turns false while onToggle is still
            // subscribed.
            close();
            endToggling();
            element.off(names());
            ownDocument.off(names());
            factoryScope.$destroy();
          },
        };
      },
  ),
);
