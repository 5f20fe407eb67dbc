// biome-ignore-all assist/source/organizeImports: the add-ons extend AngularJS when they are evaluated
/** AngularJS with its add-ons. All other files must import it from here. */
import { angular } from './bareAngular';
import '@uirouter/angularjs';
import '@uirouter/angularjs/lib-esm/legacy/stateEvents';
import 'angular-translate';
import './templates';

export { angular };
