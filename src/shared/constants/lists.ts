import { CODES, type DependencyTag, type ElementCategoryName } from '../records';

/** A list is visible to its own members, or also to those of its workspace. */
export const listVisibilityTypes = CODES.listVisibilityTypes;

export const listEntryReorderConfig = CODES.listEntryReorderConfig;

export const defaultListIconClassNames = 'tvi tvi-mode-list';

interface CategoryColor {
  readonly colorHex: string;
  /** Only shown in the extended picker, because it is similar to another colour. */
  readonly showOnlyInExtendedPicker?: true;
  readonly taskAddonTodoColor?: true;
  readonly taskAddonInProgressColor?: true;
  readonly taskAddonDoneColor?: true;
}

/** White text is readable on all of these colours. New categories use them in this order, so that neighbours look different. */
export const categoryColors: readonly CategoryColor[] = [
  { colorHex: '#4972c0', taskAddonTodoColor: true },
  { colorHex: '#946c25', taskAddonInProgressColor: true },
  { colorHex: '#3d814f', taskAddonDoneColor: true },
  { colorHex: '#c14c5c' },
  { colorHex: '#8463b8' },
  { colorHex: '#21807b' },
  { colorHex: '#a86233' },
  { colorHex: '#b0528b' },
  { colorHex: '#2579b0' },
  { colorHex: '#607c39' },
  { colorHex: '#6d747f' },
  { colorHex: '#ba5449', showOnlyInExtendedPicker: true },
  { colorHex: '#b85075', showOnlyInExtendedPicker: true },
  { colorHex: '#965ea3', showOnlyInExtendedPicker: true },
  { colorHex: '#686ac6', showOnlyInExtendedPicker: true },
  { colorHex: '#257d90', showOnlyInExtendedPicker: true },
  { colorHex: '#2d8168', showOnlyInExtendedPicker: true },
  { colorHex: '#7b7531', showOnlyInExtendedPicker: true },
  { colorHex: '#8d6c5a', showOnlyInExtendedPicker: true },
];

type DependencyTypeCode = DependencyTag['type'];

const dependencyType = <const Code extends DependencyTypeCode>(type: Code, icon: string) => ({
  type,
  iconClassNames: `tvi tvi-${icon}`,
  titleTranslateId: `DEPENDENCY_TYPES.${type.toUpperCase()}`,
  explanationTranslateId: `DEPENDENCY_TYPE_EXPLANATIONS.${type.toUpperCase()}`,
});

/**
 * The types of dependencies: first the point of the entry itself (start or finish), then that of the other entry. The first one is
 * the default.
 */
export const dependencyTypes = {
  sf: dependencyType('sf', 'gantt-sf'),
  ss: dependencyType('ss', 'starts-with'),
  fs: dependencyType('fs', 'gantt-dependency'),
  ff: dependencyType('ff', 'ends-with'),
};

const { types, frequencies, states } = CODES.recurrence;

export const recurrence = {
  types,
  frequencies: {
    daily: { frequency: frequencies.daily, unit: 'day' },
    weekly: { frequency: frequencies.weekly, unit: 'week' },
    monthly: { frequency: frequencies.monthly, unit: 'month' },
    yearly: { frequency: frequencies.yearly, unit: 'year' },
  },
  /** Monday first. */
  weekdays: { MO: 'MO', TU: 'TU', WE: 'WE', TH: 'TH', FR: 'FR', SA: 'SA', SU: 'SU' },
  states,
} as const;

/** The status of a task, based on its dates. */
export const taskStatus = {
  completed: { id: 'completed' },
  unscheduled: { id: 'unscheduled' },
  dueToday: { id: 'dueToday' },
  overdue: { id: 'overdue' },
  upcoming: { id: 'upcoming' },
} as const;
export type TaskStatus = (typeof taskStatus)[keyof typeof taskStatus];

/** The categories that a field can be converted to, by its own category, which is included. */
export const availableMigrations: Readonly<Partial<Record<ElementCategoryName, readonly ElementCategoryName[]>>> = {
  Textfield: ['Textfield', 'Number', 'Link', 'Date', 'Checkbox', 'Categories', 'Persons'],
  Number: ['Number', 'Textfield', 'Categories'],
  Link: ['Link', 'Textfield'],
  Date: ['Date', 'Textfield'],
  Checkbox: ['Checkbox', 'Textfield', 'Categories'],
  Categories: ['Categories', 'Textfield'],
  Persons: ['Persons', 'Textfield', 'Categories'],
  Formula: ['Formula', 'Number', 'Textfield'],
};
