import type Wrapper from 'jquery';
import { jQuery as wrapper } from 'jquery/src/core.js';
import 'jquery/src/traversing.js';
import 'jquery/src/core/parseHTML.js';
import 'jquery/src/data.js';
import 'jquery/src/attributes.js';
import 'jquery/src/event.js';
import 'jquery/src/event/trigger.js';
import 'jquery/src/manipulation.js';
import 'jquery/src/css.js';
import 'jquery/src/css/showHide.js';
import 'jquery/src/offset.js';
import 'jquery/src/dimensions.js';

/** jQuery with only the parts that the client uses, without Ajax, queues and promises. */
const jQuery = wrapper as typeof Wrapper;

// no first screen uses these animations, so the first call loads them and they then replace these functions
for (const name of ['animate', 'fadeIn', 'fadeOut'] as const) {
  jQuery.fn[name] = function (this: JQuery, ...options: never[]) {
    void import('./effects').then(() => (this[name] as (...options: never[]) => JQuery)(...options));
    return this;
  };
}
jQuery.fn.stop = function () {
  return this;
};

// AngularJS uses the global jQuery when it is evaluated, so this file must run before.
Object.assign(window, { jQuery });

export { jQuery };
