/** Sample data for the stand-ins of the outside task services. */
import { moment } from '../../src/shared/dateTime';
import type { ImportedList } from './taskLists';

/**
 * Counts from the moment of the call and gives a day without a time, the form in which the date
 * fields take due dates.
 */
const inDays = (days: number) => moment().add(days, 'days').format('YYYY-MM-DD');

/**
 * Adds the id by which a board, project or folder is requested to the shape that the list builder
 * takes.
 */
type Sample = ImportedList & { id: string };

/**
 * Shared by two boards, so that they can be grouped under one organization.
 */
const museum = { id: 'harbour-museum', name: 'Harbour museum' };

/**
 * A function, so that due dates are computed at each call and stay in the future while the service
 * runs. The stage of a task must be spelled like one of its board's stages, because it is looked
 * up by name. The import test expects the garden board with these tasks in this order.
 */
export const trelloBoards = (): (Sample & { organization: typeof museum | null })[] => [
  {
    id: 'autumn-exhibition',
    name: 'Autumn exhibition',
    organization: museum,
    stages: ['Ideas', 'In progress', 'Finished'],
    tasks: [
      { title: 'Borrow the harbour model', stage: 'In progress', dueDate: inDays(7), notes: 'The archive lends it for three months.' },
      { title: 'Let visitors ring the fog bell', stage: 'Ideas' },
      { title: 'Draw the floor plan', stage: 'Finished', checklist: [{ text: 'Measure the hall', checked: true }] },
    ],
  },
  {
    id: 'museum-shop',
    name: 'Museum shop',
    organization: museum,
    stages: ['To order', 'Delivered'],
    tasks: [{ title: 'Enamel mugs', stage: 'To order', dueDate: inDays(14) }],
  },
  {
    id: 'garden',
    name: 'Garden',
    organization: null,
    stages: ['Spring', 'Autumn'],
    tasks: [
      { title: 'Sow the beans', stage: 'Spring' },
      { title: 'Plant the tulips', stage: 'Autumn' },
    ],
  },
];

/**
 * The gid is what the projects below refer to as their workspace.
 */
export const asanaWorkspaces = [
  { gid: '100', name: 'Ferry company' },
  { gid: '200', name: 'Former clients' },
];

/**
 * Projects have no stages, so isDone decides between the two default ones. The last project covers
 * the case of an archived and empty one.
 */
export const asanaProjects = (): (Sample & { workspace: string; archived: boolean })[] => [
  {
    id: '101',
    name: 'Summer timetable',
    workspace: '100',
    archived: false,
    tasks: [
      { title: 'Agree on the first crossing', isDone: true },
      { title: 'Print the timetable', dueDate: inDays(10), notes: 'Two thousand copies.' },
    ],
  },
  { id: '102', name: 'New ticket office', workspace: '100', archived: false, tasks: [{ title: 'Ask for three quotes' }] },
  { id: '201', name: 'Lighthouse brochure', workspace: '200', archived: true, tasks: [] },
];

/**
 * Here the folders become the lists, while a group only holds them together.
 */
export const todoGroups = (): { id: string; name: string; folders: Sample[] }[] => [
  {
    id: 'home',
    name: 'Home',
    folders: [
      { id: 'groceries', name: 'Groceries', tasks: [{ title: 'Oat milk' }, { title: 'Rye bread', isDone: true }] },
      { id: 'repairs', name: 'Repairs', tasks: [{ title: 'Oil the gate', dueDate: inDays(3) }] },
    ],
  },
  { id: 'club', name: 'Sailing club', folders: [{ id: 'regatta', name: 'Regatta', tasks: [{ title: 'Set out the buoys' }] }] },
];
