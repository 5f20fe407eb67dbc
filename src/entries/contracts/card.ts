/**
 * The entry card, the one widget that shows an entry as a card:
 *
 *     <tavrin-badge list="list$" list-entry="entry" max-list-elements="maximum$" one-line="true"></tavrin-badge>
 *
 * It follows the store by itself. All attributes are read once, when the card is made; those marked $ may hold observables,
 * which the card goes on following. It shows another entry when it gets the scope event "tavrin-badge-rerender" with that
 * entry.
 *
 * | attribute                | meaning                                                                         | default  |
 * |--------------------------|---------------------------------------------------------------------------------|----------|
 * | list                     | the list, as a record or an observable                                          | required |
 * | list-entry               | the entry, as a record or an observable; its uuid is needed                     | required |
 * | parent-list, parent-element, parent-list-entry | where the entry is shown as the child of another one      | none     |
 * | max-list-elements      $ | number of fields shown, the title included, or "MAX"                            | "MAX"    |
 * | image-position         $ | "none", "left", "right" or "top"                                                | "none"   |
 * | checkbox-position      $ | "fixed" at the left edge, "hover" among the buttons that show on hover, "none"  | "fixed"  |
 * | one-line               $ | title and values on one line                                                    | false    |
 * | show-only-time           | dates show their time only; may be an expression of `args`, for each date       | false    |
 * | no-action-on-open        | opening only calls `on-open`                                                    | false    |
 * | open-as-modal            | opens the details dialog instead of the entry's URL                         | false    |
 * | on-open                  | called with `args`: `openAsModal`, `listEntry`                                  | none     |
 * | split-elements-filter    | called with `args`: `listElement`, `listEntry`; a falsy result hides that field | all      |
 * | custom-split-elements    | evaluated with `list`, `listEntry`: more fields at the end of the card          | none     |
 * | checkbox-mode            | stands on the task checkbox as an attribute, for the styles of a view           | "hidden" |
 * | show-comment-count       | "false" leaves it out                                                           | shown    |
 * | start-in-edit-mode       | the title is edited from the start                                              | off      |
 *
 * Content for the card's own places: `tavrin-badge-prepend` (at its head), `tavrin-badge-hover-buttons-right`, and
 * `tavrin-ui-list-row` for rows of its menu. To look like a card without being one (an unscheduled place, a skeleton), use the
 * classes of `templates/tavrinUi/tavrin-ui-badge.css`.
 */
export type CardImagePosition = 'none' | 'left' | 'right' | 'top';

/**
 * Events that a card sends and receives. Its root element has the class "tavrin-badge" and the attributes `list-entry-uuid` and
 * `list-id`.
 */
export interface TavrinBadgeEvents {
  /**
   * Emitted 100 ms after the content has changed, with `listId`, `listEntryUuid` and `element`, so that hosts can measure the card
   * again.
   */
  readonly rendered: 'tavrin-badge-rendered';
  /** Sent to the card's scope with an entry, to show that entry. */
  readonly rerender: 'tavrin-badge-rerender';
  /** Emitted with true or false. */
  readonly titleEditModeChanged: 'tavrin-badge-title-edit-mode-changed';
  /** Emitted with the state, the entry, the list and the card's element. */
  readonly editStatusChanged: 'tavrin-badge-edit-status-changed';
  /** Sent to the card's scope, or triggered on its element, to edit the title. */
  readonly goIntoTitleEditMode: 'tavrin-badge-go-into-title-edit-mode';
  /** Sent to the card's scope with a boolean. */
  readonly setEditStatus: 'tavrin-badge-set-edit-status';
  /** Sent to the card's scope when its element is detached for later reuse. */
  readonly detached: 'tavrin-detached-from-dom-for-later-reuse';
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinBadgeEvents: TavrinBadgeEvents;
  }
}
