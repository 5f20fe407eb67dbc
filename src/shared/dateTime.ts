// only this file and `dateLocales.ts` import the date library
import moment from 'moment';
import 'moment-timezone/moment-timezone.js';
import { announceDateLibrary } from './dateLibrary';
import zones from './zones.json';

moment.tz.load({ countries: [], ...zones });
announceDateLibrary(moment);

export type { Duration as DateTimeDuration, Moment, MomentInput, unitOfTime } from 'moment';
export { moment };
