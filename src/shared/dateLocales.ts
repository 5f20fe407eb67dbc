// The locales of all languages except English. The page loads them when such a language is selected.
import moment from 'moment';
import 'moment/locale/de.js';
import 'moment/locale/es.js';
import 'moment/locale/fr.js';
import 'moment/locale/it.js';
import 'moment/locale/ja.js';
import 'moment/locale/ko.js';
import 'moment/locale/pt.js';
import 'moment/locale/ru.js';
import 'moment/locale/zh-cn.js';

// the library has no translations for weeks in these languages
moment.updateLocale('ja', { relativeTime: { w: '1週間', ww: '%d週間' } });
moment.updateLocale('ko', { relativeTime: { w: '일주일', ww: '%d주' } });
// "1er janvier", but "2 janvier"
moment.updateLocale('fr', {
  longDateFormat: {
    LT: 'HH:mm',
    LTS: 'HH:mm:ss',
    L: 'DD/MM/YYYY',
    LL: 'Do MMMM YYYY',
    LLL: 'Do MMMM YYYY HH:mm',
    LLLL: 'dddd Do MMMM YYYY HH:mm',
  },
});
// loading a locale also activates it
moment.locale('en');
