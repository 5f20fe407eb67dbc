// This file comes first in `tsconfig.json`: AngularJS extends the type `JQuery`, so jQuery must declare it before.
/// <reference types="jquery" />

/** The source files of jQuery. They all extend the object that `core.js` exports. */
declare module 'jquery/src/*.js' {
  export const jQuery: unknown;
}
