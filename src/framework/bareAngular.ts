// biome-ignore-all assist/source/organizeImports: the wrapper must be on the window before the framework is evaluated
import { jQuery } from './jquery';
import angular from 'angular';

// add-ons find the framework on the window: a file of its own is evaluated before they are
if ((angular as any).element !== jQuery) {
  throw new Error('The screen framework was loaded before its element wrapper.');
}

export { angular };
