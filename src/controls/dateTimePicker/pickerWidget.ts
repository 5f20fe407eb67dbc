import { type Moment, moment } from '../../shared/dateTime';

export type PickerFormat = 'date' | 'time' | 'full';

export interface PickerOptions {
  /** What can be picked. */
  parts: PickerFormat;
  /** How the user writes dates and times. */
  format: string;
  locale: string;
  icons: { previous: string; next: string };
  /** 1 (Monday) to 7. */
  firstWeekday: number;
  texts: { previousMonth: string; nextMonth: string; hour: string; minute: string };
}

export interface PickerWidget {
  getDate(): Moment | null;
  /** Shows the date without telling anybody. */
  setDate(date: Moment | null): void;
  /** Null: everything is offered. */
  setMinDate(date: Moment | null): void;
  show(): void;
  hide(): void;
  destroy(): void;
}

function makeButton(text: string, { className = '', label }: { className?: string; label?: string } = {}): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = className;
  button.textContent = text;
  if (label) button.ariaLabel = label;
  return button;
}

/**
 * A month to choose a day from, and hours and minutes to choose a time from. It stands inside the element, or below it when
 * that is a text field.
 */
export function makePickerWidget(host: HTMLElement, options: PickerOptions, onPick: (date: Moment) => void): PickerWidget {
  const { parts, locale, texts } = options;
  const isField = host.matches('input');
  const panel = document.createElement('div');
  panel.className = `tavrin-date-time-picker${isField ? ' tavrin-date-time-picker--floating' : ''}`;
  // a click must not take the focus out of the field beside the picker
  panel.addEventListener('mousedown', (event) => event.preventDefault());
  if (isField) host.after(panel);
  else host.append(panel);

  let date: Moment | null = null;
  let minDate: Moment | null = null;
  let month = moment().startOf('month');

  function pick(change: (date: Moment) => Moment) {
    date = change((date ?? moment().startOf('day')).clone());
    draw();
    onPick(date.clone());
  }

  function drawMonth(): HTMLElement[] {
    const head = document.createElement('div');
    head.className = 'tavrin-date-time-picker__head';
    const title = document.createElement('span');
    title.textContent = month.clone().locale(locale).format('MMMM YYYY');
    title.ariaLive = 'polite';
    const [previous, next] = [-1, 1].map((distance) => {
      const button = makeButton('', { className: 'tavrin-ui-icon-button', label: distance < 0 ? texts.previousMonth : texts.nextMonth });
      button.title = button.ariaLabel ?? '';
      const icon = document.createElement('i');
      icon.className = distance < 0 ? options.icons.previous : options.icons.next;
      button.append(icon);
      button.addEventListener('click', () => {
        month = month.clone().add(distance, 'month');
        draw();
      });
      return button;
    });
    head.append(previous, title, next);

    const days = document.createElement('div');
    days.className = 'tavrin-date-time-picker__days';
    const first = month.clone().subtract((month.isoWeekday() - options.firstWeekday + 7) % 7, 'days');
    for (let index = 0; index < 7; index += 1) {
      const weekday = document.createElement('span');
      weekday.textContent = first.clone().add(index, 'days').locale(locale).format('dd');
      days.append(weekday);
    }
    const today = moment();
    for (let index = 0; index < 42; index += 1) {
      const day = first.clone().add(index, 'days');
      const button = makeButton(String(day.date()), { label: day.clone().locale(locale).format('LL') });
      button.classList.toggle('tavrin-date-time-picker__day--other-month', !day.isSame(month, 'month'));
      button.classList.toggle('tavrin-date-time-picker__day--today', day.isSame(today, 'day'));
      button.ariaPressed = String(Boolean(date?.isSame(day, 'day')));
      button.disabled = Boolean(minDate && day.isBefore(minDate, 'day'));
      button.addEventListener('click', () => {
        month = day.clone().startOf('month');
        pick((current) => current.set({ year: day.year(), month: day.month(), date: day.date() }));
      });
      days.append(button);
    }
    return [head, days];
  }

  function drawNumbers(unit: 'hour' | 'minute', numbers: number[], write: (number: number) => string): HTMLElement {
    const group = document.createElement('div');
    group.className = 'tavrin-date-time-picker__numbers';
    group.role = 'group';
    group.ariaLabel = texts[unit];
    for (const number of numbers) {
      const time = (date ?? moment().startOf('day')).clone().set(unit, number);
      const button = makeButton(write(number));
      button.ariaPressed = String(date?.get(unit) === number);
      button.disabled = Boolean(minDate && time.clone().endOf(unit).isBefore(minDate, 'minute'));
      button.addEventListener('click', () => pick((current) => current.set(unit, number)));
      group.append(button);
    }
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

  function draw() {
    const focused = [...panel.querySelectorAll('button')].indexOf(document.activeElement as HTMLButtonElement);
    panel.replaceChildren(...(parts === 'time' ? [] : drawMonth()), ...(parts === 'date' ? [] : drawTime()));
    // whoever walks through it with the keyboard goes on where he was
    if (focused >= 0) panel.querySelectorAll('button')[focused]?.focus();
  }

  const widget: PickerWidget = {
    getDate: () => date?.clone() ?? null,
    setDate(next) {
      date = next?.isValid() ? next.clone() : null;
      if (date) month = date.clone().startOf('month');
      draw();
    },
    setMinDate(next) {
      minDate = next;
      draw();
    },
    show() {
      panel.hidden = false;
    },
    hide() {
      panel.hidden = true;
    },
    destroy() {
      panel.remove();
      host.removeEventListener('focus', widget.show);
      host.removeEventListener('blur', widget.hide);
    },
  };
  draw();
  if (isField) {
    widget.hide();
    host.addEventListener('focus', widget.show);
    host.addEventListener('blur', widget.hide);
  }
  return widget;
}
