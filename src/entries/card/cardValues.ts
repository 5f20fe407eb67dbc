import { labelled } from '../../binding/utils/labelled';
import { getUserPictureSource, getUserTintClass } from '../../binding/utils/userPicture';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { Moment } from '../../shared/dateTime';
import type {
  ElementCategory,
  ElementCategoryName,
  ListElement,
  ListEntry,
  PredefinedCategory,
  ReferencedEntry,
  Reminder,
  User,
  UserTag,
} from '../../shared/records';
import { getLabelColors } from '../../shared/utils/colors';
import { getNumberOfSpanningDays } from '../../shared/utils/dates/dates';
import { formatSubentryPath } from '../../shared/utils/entries/subentryPaths';
import type { TaskData } from '../../shared/utils/entries/tasks';
import type { QueuedAction } from '../../shell/contracts';
import { valueOf } from './cardDisplay';
import { rangeRestClass } from './fitValues';
import { drawShapes, icon, readText, type Shape, setClassName, span } from './shapes';

interface CardValuesState {
  listEntry: ListEntry;
  listElements: readonly ListElement[];
  splitElements: readonly ListElement[];
  customSplitElements: readonly ListElement[];
  taskData: TaskData | null;
  queuedActions: readonly QueuedAction[];
  reminders: readonly Reminder[];
  absoluteReminders: readonly Reminder[];
  notificationCount: number;
  checklistsProgress: { checked: number; total: number };
  userTags: readonly UserTag[];
  iconClassForUserTag: string;
  showCommentCount: boolean;
  showOnlyTime(listElement: ListElement): boolean;
  /** Shows the titles of the subentries instead of the number of completed ones. */
  showSubentries?: boolean;
  maxReferences: number;
  now: Moment;
}

/**
 * Draws the values into the element. Returns a function that updates the values that depend on the current time, if there are any.
 */
type DrawCardValues = (element: Element, state: CardValuesState) => ((now: Moment) => void) | undefined;

declare module '../../framework/injectables' {
  interface Injectables {
    drawCardValues: DrawCardValues;
  }
}

const initialsClass = 'tavrin-badge-initials';
const text = (...content: (Shape | string)[]) => span('tavrin-badge-element-content', {}, ...content);

/** Marks what a range can do without: all but its start, or all but its end if that is given. */
function splitRange(shown: string, end: string | null): (Shape | string)[] {
  const separator = shown.indexOf(' - ');
  if (separator === -1) return [shown];
  if (end === null) return [shown.slice(0, separator), span(rangeRestClass, {}, shown.slice(separator))];
  // a duration does not say when it ends
  return end && shown.endsWith(end) ? [span(rangeRestClass, {}, shown.slice(0, -end.length)), end] : [shown];
}

/**
 * Draws the values of a card. Views draw thousands of them, so this builds the elements directly: a template would need a case for
 * each field type in every value.
 */
module('tavrin.ui').factory(
  'drawCardValues',
  inject(
    ['$translate', 'TavrinBadgeDisplay', 'TavrinFileService', 'TavrinStore'],
    ($translate, display, TavrinFileService, TavrinStore): DrawCardValues => {
      const pictureSize = 20;

      function drawPerson(user: Partial<User>): Shape {
        const initials = user.initials || '??';
        const source = user.imageLink && user.isImagePreferred && getUserPictureSource(user, pictureSize, TavrinFileService.imageUrl);
        const options = {
          title: `${user.displayname} (${user.username})`,
          label: user.displayname,
          key: source ? `${user.id} ${initials} ${source}` : String(user.id),
          complete(profile: HTMLElement) {
            // people can be dragged onto another card
            profile.setAttribute('user-id', String(user.id));
            if (!source) return;
            const picture = document.createElement('img');
            picture.alt = '';
            picture.src = source;
            picture.addEventListener('error', () => {
              picture.replaceWith(initials);
              profile.classList.add(initialsClass);
            });
            profile.append(picture);
          },
        };
        const classNames = `tavrin-user-profile ${getUserTintClass(user)}`;
        return source ? span(classNames, options) : span(`${classNames} ${initialsClass}`, options, initials);
      }

      interface ValueOfCard {
        listElement: ListElement;
        listEntry: ListEntry;
        state: CardValuesState;
      }
      type Draw = (value: ValueOfCard) => (Shape | string)[];

      const drawReferences: Draw = (value) => {
        const references: ReferencedEntry[] = valueOf(value, 'references_sort') ?? [];
        return references.slice(0, value.state.maxReferences).map((reference) => {
          const parameters = { reference, listElement: value.listElement };
          return span(
            `tavrin-badge-reference ${display.getReferenceClassNames(parameters)}`,
            {},
            icon(display.getReferenceIconClassNames(parameters)),
            display.getReferenceDisplayString(parameters),
          );
        });
      };

      const drawers: Partial<Record<ElementCategoryName, Draw>> = {
        Textfield(value) {
          const shown = display.getTextfieldDisplayString(value);
          // the markup contains no text
          return shown.trim() ? [text(shown)] : [];
        },
        Number: (value) => [text(display.getNumberDisplayString(value))],
        Formula: (value) => [text(display.getFormulaDisplayString(value))],
        Link: (value) => [icon('tvi tvi-link'), text(String(valueOf(value, 'link')).replace(/^https?:\/\/(www\.)?/, ''))],
        Checkbox: (value) => [
          icon(valueOf(value, 'checked') ? 'tvi tvi-box-main-checked' : 'tvi tvi-box-sub'),
          text(value.listElement.name),
        ],
        Date(value) {
          const { showOnlyTime, reminders, taskData } = value.state;
          const { listElement } = value;
          const shown = display.getDateDisplayString({ ...value, showOnlyTime: showOnlyTime(listElement) });
          if (!shown) return [];
          // a task of several days is due on the last one
          const isDueAtEnd = taskData && getNumberOfSpanningDays(value) > 1;
          const content = [text(...splitRange(shown, isDueAtEnd ? display.getEndDateDisplayString(value) : null))];
          const title = display.getReminderTitleForDateElement({ listElement, reminders });
          if (title) content.push(span('tavrin-badge-reminder', { title }, icon('tvi tvi-notifications-o')));
          return content;
        },
        Categories(value) {
          const { listElement: element, listEntry } = value;
          return display.getSortedCategoryIds({ element, listEntry }).flatMap((categoryId) => {
            // the entry still has the data of categories that were removed from the field
            const known: PredefinedCategory | undefined = valueOf(value, 'categories_sort')?.find(({ id }) => id === categoryId);
            const name = display.getCategoryDisplayString({ element, categoryId }) || known?.name;
            if (!name) return [];
            const style = display.getCategoryStyles({ element, categoryId });
            if (!style.backgroundColor) Object.assign(style, getLabelColors(known?.colorHex));
            return span('tavrin-category-item', { title: name, style }, name);
          });
        },
        Persons: (value) => (valueOf(value, 'persons_sort') ?? []).map(drawPerson),
        References: drawReferences,
        Dependencies: drawReferences,
        Subentries(value) {
          const { taskData, showSubentries } = value.state;
          if (showSubentries) return drawReferences(value);
          const path = valueOf(value, 'path');
          const isShown = taskData ? (valueOf(value, 'references')?.length as number) > 0 : path?.includes('.');
          if (!isShown) return [];
          // Without tasks to count, show the entry's path. Not at the top level, where it would look like a count.
          const shown = taskData ? display.getDisplayStringForSubTasks({ ...value, taskData }) : formatSubentryPath(path);
          return [icon('tvi tvi-subitems'), text(shown)];
        },
        Files: (value) => [icon('tvi tvi-attachment'), text(display.getFilesDisplayString(value))],
        Hierarchy: (value) => [text(display.getHierarchyDisplayString(value))],
      };

      /** An icon with a number, for data that is not a field. */
      const count = (classNames: string, content: string, title: string) =>
        span('tavrin-badge-count', { title, label: content ? labelled(title, content) : title }, icon(classNames), content);

      const drawn = new WeakMap<Element, Pick<Shape, 'content' | 'nodes'>>();

      return (element, state) => {
        const { listEntry, listElements, splitElements, customSplitElements, taskData, checklistsProgress, now } = state;
        const timed: ((now: Moment) => void)[] = [];
        const content: Shape[] = [];

        if (state.queuedActions.length > 0) {
          content.push(
            span(
              'tavrin-badge-synchronization-indicator',
              { title: $translate.instant('BADGE.NOT_SYNCHRONIZED') },
              icon(display.getClassNamesForSynchronizationIndicator(state.queuedActions)),
            ),
          );
        }
        if (listEntry.isMoved) {
          content.push(span('tavrin-badge-count', {}, icon('tvi tvi-move'), $translate.instant('DETAILS_VIEW.ENTRY_IS_MOVED')));
        }
        if (state.notificationCount > 0) {
          const shown = state.notificationCount > 99 ? '99+' : String(state.notificationCount);
          const label = labelled($translate.instant('NOTIFICATIONS.POPUP.HEADER'), shown);
          content.push(span('tavrin-ui-notification-badge--has-notifications', { label }, shown));
        }
        if (state.userTags.length > 0) {
          const title = state.userTags.map(({ name }) => name).join(', ');
          content.push(count(state.iconClassForUserTag, '', title));
        }
        for (const reminder of state.absoluteReminders) {
          const sign = count('tvi tvi-notifications-o', '', display.getReminderTitleForAbsoluteReminder({ reminder }));
          const update = (time: Moment) => {
            setClassName(sign, ['tavrin-badge-count', ...display.getReminderClassNames(reminder, time)].join(' '));
          };
          update(now);
          timed.push(update);
          content.push(sign);
        }
        if (checklistsProgress.total > 0) {
          content.push(
            count('tvi tvi-checklist', display.getChecklistsDisplayString(checklistsProgress), $translate.instant('BADGE.CHECKLISTS')),
          );
        }
        if (state.showCommentCount && listEntry.comment_count > 0) {
          content.push(count('tvi tvi-comments', String(listEntry.comment_count), $translate.instant('BADGE.COMMENTS')));
        }

        const fields = [...splitElements, ...customSplitElements];
        const categories = fields.length > 0 ? TavrinStore.getEcMap() : {};
        const filled = fields.flatMap((listElement) => {
          const elementcategory: ElementCategory | undefined = categories[listElement.elementcategory];
          const parts = drawers[elementcategory?.name]?.({ listElement, listEntry, state }) ?? [];
          return parts.length > 0 ? { listElement, elementcategory, parts } : [];
        });
        filled.forEach(({ listElement, elementcategory, parts }, index) => {
          const { name } = elementcategory;
          const value = span('', { key: `${name} ${listElement.uuid}` }, ...parts);
          // categories and people have titles of their own
          if (name !== 'Categories' && name !== 'Persons') value.title = labelled(listElement.name, readText(value));
          const last = index === filled.length - 1;
          const update = (time: Moment) => {
            const parameters = { elementcategory, last, now: time, listEntry, listElement, listElements, taskData };
            const classNames = display.getClassNamesForSplitElement(parameters);
            if (name === 'Persons') classNames.push('tavrin-user-dnd-source-container');
            setClassName(value, classNames.join(' '));
          };
          update(now);
          if (name === 'Date') timed.push(update);
          content.push(value);
        });

        drawn.set(element, { content, nodes: drawShapes(element, drawn.get(element), content) });
        if (timed.length === 0) return undefined;
        return (time) => {
          for (const update of timed) update(time);
        };
      };
    },
  ),
);
