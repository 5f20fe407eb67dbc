// biome-ignore-all assist/source/organizeImports: jQuery must be on the window before AngularJS is evaluated
import { jQuery } from './jquery';
import angular from 'angular';

// Add-ons look for AngularJS on the window. This must be a separate file, so that it is evaluated before they are.
if (angular.element !== jQuery) {
  throw new Error('AngularJS was loaded before jQuery.');
}

export { angular };
