// biome-ignore-all assist/source/organizeImports: the wrapper must be on the window before the framework is evaluated
/** The only file that imports the screen framework and its add-ons. */
import { jQuery } from './jquery';
import angular from 'angular';
import 'angular-animate';
import '@uirouter/angularjs';
import '@uirouter/angularjs/lib-esm/legacy/stateEvents';
import 'angular-translate';

if ((angular as any).element !== jQuery) {
  throw new Error('The screen framework was loaded before its element wrapper.');
}

export { angular };
