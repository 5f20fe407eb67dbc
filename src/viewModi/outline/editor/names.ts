export const INSET_PER_LEVEL = 30;

/** Classes and attributes by which the parts of the editor find each other's elements. */
export const names = {
  row: 'tavrin-outline-view__row',
  text: 'tavrin-outline-view__row__text',
  rendered: 'tavrin-outline-view__rendered',
  dot: 'tavrin-outline-view__dot',
  toggle: 'tavrin-outline-view__toggle',
  indicator: 'tavrin-outline-view__subentries-depth-indicator',
  line: 'tavrin-outline-view__subentries-depth-indicator__line',
  pageTitle: 'tavrin-outline-view__page-title',
  uuid: 'outline-list-entry-uuid',
  lineUuid: 'outline-line-entry-uuid',
  ignoreClicks: 'tavrin-outline-ignore-clicks-for-inline-edit',
} as const;
