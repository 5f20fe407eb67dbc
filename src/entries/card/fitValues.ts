interface MeasuredValue {
  width: number;
  /** Values with a higher importance are kept longer. */
  importance: number;
}

const gap = 4;
/** Gap between the title and the values, in pixels. */
const titleGap = 8;
/** Values give way until the title has this width, in pixels. */
const readableWidth = 160;
export const droppedClass = 'tavrin-badge-value--dropped';

/** Selectors from the least to the most important. Everything else ranks as `*`. */
const ranking = [
  '.tavrin-badge-control-textfield',
  '.tavrin-badge-control-link',
  '.tavrin-badge-control-checkbox',
  '*',
  '.tavrin-badge-count',
  '.tavrin-badge-control-categories',
  '.tavrin-badge-synchronization-indicator, .tavrin-ui-notification-badge--has-notifications',
  '.tavrin-badge-control-date',
  '.tavrin-badge-control-persons',
];

function getImportance(value: Element) {
  const index = ranking.findIndex((selector) => selector !== '*' && value.matches(selector));
  return index === -1 ? ranking.indexOf('*') : index;
}

/**
 * Returns which values are kept. Among equally important values the earlier field wins. A dropped value is never replaced by a less
 * important one.
 */
export function chooseFitting(values: readonly MeasuredValue[], room: number): boolean[] {
  const byImportance = [...values.keys()].sort((one, other) => values[other].importance - values[one].importance);
  const stays = values.map(() => false);
  let left = room + gap;
  for (const index of byImportance) {
    const needed = values[index].width + gap;
    // skip a value that is too wide for the whole card, instead of dropping all others with it
    if (needed > room + gap) continue;
    if (needed > left) break;
    stays[index] = true;
    left -= needed;
  }
  return stays;
}

const range = document.createRange();

function measure({ target: content, contentRect }: ResizeObserverEntry) {
  const [title, container] = content.children;
  const values = [...container.children];
  if (!content.parentElement?.classList.contains('tavrin-badge--one-line')) return { values, stays: values.map(() => true) };
  range.selectNodeContents(title);
  // the buttons of the card are in the margin
  const width = contentRect.width - Number.parseFloat(getComputedStyle(container).marginRight);
  // a long title is shortened to half of the card, but stays readable
  const titleWidth = Math.min(range.getBoundingClientRect().width, Math.max(width / 2, readableWidth));
  const room = width - titleWidth - titleGap;
  const measured = values.map((value) => ({ width: value.getBoundingClientRect().width, importance: getImportance(value) }));
  return { values, stays: chooseFitting(measured, room) };
}

// Runs after layout and before paint. All cards are measured before any is changed, so this causes only one more layout.
const observer = new ResizeObserver((changes) => {
  // A card that has been taken out of the page has no width. It keeps its values, because it may be printed when it is back.
  const visible = changes.filter(({ contentRect }) => contentRect.width > 0);
  for (const { values, stays } of visible.map(measure)) {
    values.forEach((value, index) => void value.classList.toggle(droppedClass, !stays[index]));
  }
});

/** Hides the values that do not fit on a one-line card, before the next paint and whenever the card's width changes. */
export function fitValues(content: Element) {
  observer.unobserve(content);
  observer.observe(content);
}

export const stopFittingValues = (content: Element) => observer.unobserve(content);
