/** The calendar account that stands in for a user's own. Its events are copied once; nothing is synchronized afterwards. */
import { moment } from '../../src/shared/dateTime';

export interface SampleEvent {
  title: string;
  description?: string;
  /** Both are days, or both are timestamps. */
  start: string;
  end?: string;
}

export interface SampleCalendar {
  id: string;
  name: string;
  events: SampleEvent[];
  connectedListUUID?: string;
}

const day = (days: number) => moment.utc().add(days, 'days').format('YYYY-MM-DD');
const at = (days: number, time: string) => `${day(days)}T${time}:00.000Z`;

export const sampleCalendars = (): SampleCalendar[] => [
  {
    id: 'personal',
    name: 'Personal',
    events: [
      { title: 'Moving day', start: day(-400) },
      { title: 'Dentist', description: 'Bring the insurance card.', start: at(2, '09:00'), end: at(2, '09:45') },
      { title: 'Island weekend', start: day(9), end: day(11) },
    ],
  },
  { id: 'choir', name: 'Choir', events: [{ title: 'Rehearsal', start: at(3, '18:00'), end: at(3, '20:00') }] },
  // taken by a list that is not on this server
  { id: 'office', name: 'Office', events: [], connectedListUUID: '00000000-0000-4000-8000-000000000000' },
];
