interface MeasuredValue {
  width: number;
  /** The width of a range that shows only its start or end. */
  shortWidth?: number;
  /** Values with a higher importance are kept longer. */
  importance: number;
}

const gap = 4;
/** Gap between the title and the values, in pixels. */
const titleGap = 8;
/** Values give way until the title has this width, in pixels. */
const readableWidth = 160;
const droppedClass = 'tavrin-badge-value--dropped';
const shortenedClass = 'tavrin-badge-value--shortened';
/** Classes that a value keeps until it is measured again. */
export const fittingClasses = [droppedClass, shortenedClass];
/** The part of a range that is left out before the whole range. */
export const rangeRestClass = 'tavrin-badge-range-rest';

/** Selectors from the least to the most important. Everything else ranks as `*`. */
const ranking = [
  '.tavrin-badge-control-textfield',
  '.tavrin-badge-control-link',
  '.tavrin-badge-control-checkbox',
  '*',
  '.tavrin-badge-count',
  '.tavrin-badge-control-categories',
  '.tavrin-badge-synchronization-indicator, .tavrin-ui-notification-badge--has-notifications',
  '.tavrin-badge-control-persons',
  '.tavrin-badge-control-date',
];
const importanceOfPersons = ranking.indexOf('.tavrin-badge-control-persons');

function getImportance(value: Element) {
  const index = ranking.findIndex((selector) => selector !== '*' && value.matches(selector));
  return index === -1 ? ranking.indexOf('*') : index;
}

/** Returns which values are kept. Among equally important values the earlier field wins. */
function chooseFitting(values: readonly MeasuredValue[], room: number): boolean[] {
  const byImportance = [...values.keys()].sort((one, other) => values[other].importance - values[one].importance);
  const stays = values.map(() => false);
  let left = room + gap;
  for (const index of byImportance) {
    const needed = values[index].width + gap;
    if (needed > left) continue;
    stays[index] = true;
    left -= needed;
  }
  return stays;
}

type Look = 'whole' | 'shortened' | 'dropped';

/** Decides how each value is shown. Ranges show only their start or end if a date or person would be left out otherwise. */
export function chooseLooks(values: readonly MeasuredValue[], room: number): Look[] {
  const short = values.map(({ width, shortWidth = width, importance }) => ({ width: shortWidth, importance }));
  const [whole, shortened] = [values, short].map((measured) => chooseFitting(measured, room));
  const isShortened = values.some(({ importance }, index) => importance >= importanceOfPersons && shortened[index] && !whole[index]);
  const stays = isShortened ? shortened : whole;
  return values.map(({ shortWidth }, index) => (!stays[index] ? 'dropped' : isShortened && shortWidth ? 'shortened' : 'whole'));
}

/** Returns the width before transforms. `scale` is the current scale of the card, for example while its dialog opens. */
const widthOf = (measured: Element | Range, scale: number) => measured.getBoundingClientRect().width / scale;

function measureValue(value: Element, scale: number): MeasuredValue {
  const width = widthOf(value, scale);
  const importance = getImportance(value);
  const rangeRest = value.querySelector(`.${rangeRestClass}`);
  const rest = rangeRest && widthOf(rangeRest, scale);
  if (!rest) return { width, importance };
  return value.classList.contains(shortenedClass)
    ? { width: width + rest, shortWidth: width, importance }
    : { width, shortWidth: width - rest, importance };
}

const range = document.createRange();

function measure({ target: content, contentRect, borderBoxSize }: ResizeObserverEntry) {
  const [title, container] = content.children;
  const values = [...container.children];
  if (!content.parentElement?.classList.contains('tavrin-badge--one-line')) return { values, looks: values.map((): Look => 'whole') };
  const scale = widthOf(content, borderBoxSize[0].inlineSize);
  range.selectNodeContents(title);
  // the buttons of the card are in the margin
  const width = contentRect.width - Number.parseFloat(getComputedStyle(container).marginRight);
  // a long title is shortened to half of the card, but stays readable
  const titleWidth = Math.min(widthOf(range, scale), Math.max(width / 2, readableWidth));
  return {
    values,
    looks: chooseLooks(
      values.map((value) => measureValue(value, scale)),
      width - titleWidth - titleGap,
    ),
  };
}

// Runs after layout and before paint. All cards are measured before any is changed, so this causes only one more layout.
const observer = new ResizeObserver((changes) => {
  // A card that has been taken out of the page has no width. It keeps its values, because it may be printed when it is back.
  const visible = changes.filter(({ contentRect }) => contentRect.width > 0);
  for (const { values, looks } of visible.map(measure)) {
    values.forEach((value, index) => {
      value.classList.toggle(droppedClass, looks[index] === 'dropped');
      value.classList.toggle(shortenedClass, looks[index] === 'shortened');
    });
  }
});

/** Hides the values that do not fit on a one-line card, before the next paint and whenever the card's width changes. */
export function fitValues(content: Element) {
  observer.unobserve(content);
  observer.observe(content);
}

export const stopFittingValues = (content: Element) => observer.unobserve(content);
