// biome-ignore-all assist/source/organizeImports: jQuery must be on the window before AngularJS is evaluated
import { jQuery } from './jquery';
import angular from 'angular';

// add-ons find AngularJS on the window: a file of its own is evaluated before they are
if ((angular as any).element !== jQuery) {
  throw new Error('AngularJS was loaded before jQuery.');
}

export { angular };
