import { onNewDay } from '../../binding/dates/newDay';
import { type Moment, moment } from '../../shared/dateTime';
import { formatMonthAndYear } from '../../shared/utils/dates/dates';

export type PickerFormat = 'date' | 'time' | 'full';

export interface PickerOptions {
  /** Whether to select a date, a time, or both. */
  parts: PickerFormat;
  /** The user's format for dates and times. */
  format: string;
  locale: string;
  icons: { previous: string; next: string };
  /** 1 (Monday) to 7. */
  firstWeekday: number;
  texts: Record<'previousMonth' | 'nextMonth' | 'previousYear' | 'nextYear' | 'hour' | 'minute', string>;
  /** "months" offers the months of a year instead of the days of a month. */
  viewMode?: 'days' | 'months';
  /** For text inputs: the picker is always visible as part of the page. Otherwise it floats while the input has the focus. */
  inline?: boolean;
  /** For text inputs: the picker stays open after a day or month was selected. */
  keepOpen?: boolean;
  /** If false, the keys that show and hide the picker are left to the text input. The arrow keys inside the picker always work. */
  keyBinds?: boolean;
  /** An empty text input gets the current date when its picker opens. */
  useCurrent?: boolean;
}

interface PickerWidget {
  getDate(): Moment | null;
  /** Shows the date without a notification. */
  setDate(date: Moment | null): void;
  /** Null removes the limit. */
  setMinDate(date: Moment | null): void;
  show(): void;
  hide(): void;
  destroy(): void;
}

function makeButton(text: string, { className = '', label }: { className?: string; label?: string } = {}): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.tabIndex = -1;
  button.className = className;
  button.textContent = text;
  if (label) button.ariaLabel = label;
  return button;
}

/** Returns how far a key moves in a grid of buttons with this number of columns. */
function getDistance(key: string, columns: number, index: number): number | undefined {
  const column = index % columns;
  return { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -columns, ArrowDown: columns, Home: -column, End: columns - 1 - column }[key];
}

function makeGrid(className: string, label: string): HTMLElement {
  const grid = document.createElement('div');
  grid.className = className;
  grid.role = 'group';
  grid.ariaLabel = label;
  return grid;
}

/**
 * A picker with the days of a month, and the hours and minutes of a time. It is inserted into the element, or below it if that is a
 * text input. Days, hours and minutes are one Tab stop each. The arrow keys move within them, and Page Up and Page Down change the
 * page.
 */
export function makePickerWidget(host: HTMLElement, options: PickerOptions, onPick: (date: Moment) => void): PickerWidget {
  const { parts, locale, texts } = options;
  const isField = host.matches('input');
  const isFloating = isField && !options.inline;
  const [unit, pageUnit] = options.viewMode === 'months' ? (['month', 'year'] as const) : (['day', 'month'] as const);
  const panel = document.createElement('div');
  panel.className = `tavrin-date-time-picker${isFloating ? ' tavrin-date-time-picker--floating' : ''}`;
  // a click must not take the focus from the input beside the picker
  panel.addEventListener('mousedown', (event) => event.preventDefault());
  if (isField) host.after(panel);
  else host.append(panel);

  let date: Moment | null = null;
  let minDate: Moment | null = null;
  /** The day or month that is the Tab stop. The picker shows its month or year. */
  let cursor = moment();

  const write = (value: Moment, format: string) => value.clone().locale(locale).format(format);
  const isTooEarly = (value: Moment) => Boolean(minDate && value.isBefore(minDate, unit));

  function pick(change: (date: Moment) => Moment) {
    date = change((date ?? moment().startOf('day')).clone());
    // the selected day or hour may begin before the minimum
    if (minDate && date.isBefore(minDate, parts === 'date' ? unit : 'minute')) date = minDate.clone();
    draw();
    onPick(date.clone());
  }

  function moveCursor(to: Moment) {
    cursor = minDate && isTooEarly(to) ? minDate.clone() : to;
    draw();
  }

  function drawHead(title: string): HTMLElement {
    const head = document.createElement('div');
    head.className = 'tavrin-date-time-picker__head';
    const labels = unit === 'day' ? [texts.previousMonth, texts.nextMonth] : [texts.previousYear, texts.nextYear];
    const [previous, next] = [-1, 1].map((distance, index) => {
      const button = makeButton('', { className: 'tavrin-ui-icon-button', label: labels[index] });
      button.title = labels[index];
      const icon = document.createElement('i');
      icon.className = distance < 0 ? options.icons.previous : options.icons.next;
      button.append(icon);
      button.addEventListener('click', () => moveCursor(cursor.clone().add(distance, pageUnit)));
      return button;
    });
    const name = document.createElement('span');
    name.textContent = title;
    head.append(previous, name, next);
    return head;
  }

  function drawChoice(value: Moment, columns: number, index: number): HTMLElement {
    const [text, label] = unit === 'day' ? [String(value.date()), write(value, 'LL')] : [write(value, 'MMM'), write(value, 'MMM YYYY')];
    const button = makeButton(text, { label });
    button.classList.toggle('tavrin-date-time-picker__day--other-month', !value.isSame(cursor, pageUnit));
    button.classList.toggle('tavrin-date-time-picker__day--today', value.isSame(moment(), unit));
    button.ariaPressed = String(Boolean(date?.isSame(value, unit)));
    button.disabled = isTooEarly(value);
    if (value.isSame(cursor, unit)) button.tabIndex = 0;
    button.addEventListener('click', () => {
      cursor = value.clone();
      pick((current) => current.set({ year: value.year(), month: value.month(), date: value.date() }));
      if (isFloating && parts === 'date' && !options.keepOpen) close();
    });
    button.addEventListener('keydown', (event) => {
      const distance = getDistance(event.key, columns, index);
      const pages = { PageUp: -1, PageDown: 1 }[event.key];
      if (distance === undefined && !pages) return;
      event.preventDefault();
      event.stopPropagation();
      moveCursor(pages ? value.clone().add(pages, pageUnit) : value.clone().add(distance, unit));
    });
    return button;
  }

  function drawPage(): HTMLElement[] {
    const start = cursor.clone().startOf(pageUnit);
    const title = unit === 'day' ? formatMonthAndYear(start.clone().locale(locale)) : write(start, 'YYYY');
    const grid = makeGrid(`tavrin-date-time-picker__days${unit === 'day' ? '' : ' tavrin-date-time-picker__days--months'}`, title);
    const [count, columns] = unit === 'day' ? [42, 7] : [12, 3];
    if (unit === 'day') {
      start.subtract((start.isoWeekday() - options.firstWeekday + 7) % 7, 'days');
      for (let index = 0; index < 7; index += 1) {
        const weekday = document.createElement('span');
        weekday.textContent = write(start.clone().add(index, 'days'), 'dd');
        grid.append(weekday);
      }
    }
    for (let index = 0; index < count; index += 1) grid.append(drawChoice(start.clone().add(index, unit), columns, index));
    return [drawHead(title), grid];
  }

  function drawNumbers(part: 'hour' | 'minute', numbers: number[], writeNumber: (number: number) => string): HTMLElement {
    const group = makeGrid('tavrin-date-time-picker__numbers', texts[part]);
    const buttons = numbers.map((number, index) => {
      const time = (date ?? moment().startOf('day')).clone().set(part, number);
      const button = makeButton(writeNumber(number));
      button.ariaPressed = String(date?.get(part) === number);
      button.disabled = Boolean(minDate && time.endOf(part).isBefore(minDate, 'minute'));
      button.addEventListener('click', () => pick((current) => current.set(part, number)));
      button.addEventListener('keydown', (event) => {
        const distance = getDistance(event.key, 6, index);
        if (distance === undefined) return;
        event.preventDefault();
        event.stopPropagation();
        const next = buttons[index + distance];
        if (!next || next.disabled) return;
        button.tabIndex = -1;
        next.tabIndex = 0;
        next.focus();
      });
      return button;
    });
    const enabled = buttons.filter(({ disabled }) => !disabled);
    const tabStop = enabled.find(({ ariaPressed }) => ariaPressed === 'true') ?? enabled[0];
    if (tabStop) tabStop.tabIndex = 0;
    group.append(...buttons);
    return group;
  }

  function drawTime(): HTMLElement[] {
    const isTwelveHours = options.format.includes('h');
    const writeHour = (hour: number) => moment({ hour }).format(isTwelveHours ? 'h A' : 'HH');
    return [
      drawNumbers('hour', [...Array(24).keys()], writeHour),
      drawNumbers(
        'minute',
        [...Array(12).keys()].map((index) => index * 5),
        (minute) => `:${String(minute).padStart(2, '0')}`,
      ),
    ];
  }

  let isDrawing = false;
  function draw() {
    const focused = [...panel.children].findIndex((child) => child.contains(document.activeElement));
    isDrawing = true;
    panel.replaceChildren(...(parts === 'time' ? [] : drawPage()), ...(parts === 'date' ? [] : drawTime()));
    panel.children[focused]?.querySelector<HTMLElement>('[tabindex="0"]')?.focus();
    isDrawing = false;
  }

  function close() {
    if (panel.contains(document.activeElement)) host.focus();
    widget.hide();
  }

  // the mark of the current day moves on at midnight
  const stopClock = onNewDay(draw);
  const listeners = new AbortController();
  const widget: PickerWidget = {
    getDate: () => date?.clone() ?? null,
    setDate(next) {
      date = next?.isValid() ? next.clone() : null;
      moveCursor(date?.clone() ?? cursor);
    },
    setMinDate(next) {
      minDate = next;
      moveCursor(cursor);
    },
    show() {
      panel.hidden = false;
    },
    hide() {
      panel.hidden = true;
    },
    destroy() {
      stopClock();
      listeners.abort();
      panel.remove();
    },
  };

  function onFieldFocus() {
    widget.show();
    if (options.useCurrent && !date) pick(() => moment());
  }
  function onFocusOut({ relatedTarget }: FocusEvent) {
    if (!isDrawing && relatedTarget !== host && !panel.contains(relatedTarget as Node | null)) widget.hide();
  }
  function onFloatingKey(event: KeyboardEvent) {
    if (event.target === host && options.keyBinds === false) return;
    if (event.key === 'ArrowDown') widget.show();
    if (event.key !== 'Escape' || panel.hidden) return;
    // keep the dialog around the input open
    event.stopPropagation();
    close();
  }

  draw();
  if (isFloating) {
    const { signal } = listeners;
    widget.hide();
    host.addEventListener('focus', onFieldFocus, { signal });
    host.addEventListener('click', widget.show, { signal });
    host.addEventListener('blur', onFocusOut, { signal });
    panel.addEventListener('focusout', onFocusOut);
    for (const element of [host, panel]) element.addEventListener('keydown', onFloatingKey, { signal });
  }
  return widget;
}
